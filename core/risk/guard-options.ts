import type { BundleProgress } from "../../shared/orders.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { AiPause } from "../../shared/status.ts";
import type { OrderMagic } from "./magic.ts";

export interface GuardOptions {
  /** The expert's own magic number: it tells this program's entries from others where the expert marks none. */
  magic: number;
  /** The mode to start in; `setDryRun` changes it. */
  dryRun: boolean;
  orderMagic?: () => OrderMagic;
  aiPause?: () => AiPause | undefined;
  /** Why AI callers may open nothing now, though they may close and protect; nothing while they may. */
  aiOrdersHeld?: () => Reason | undefined;
  /** Whether an AI in the terminal may confirm its own previews. */
  terminalSends?: () => boolean;
  /** The account's key while its expert is connected. */
  account: () => string | undefined;
  /** The account's key, connected or not; absent for the guard that stands in while no account is known. */
  accountKey?: string;
  accountLabel?: () => string | undefined;
  onBundleProgress?: (progress: BundleProgress) => void;
  log?: (...words: string[]) => void;
  /** Milliseconds. */
  now?: () => number;
  /** The pause between two looks for a terminal that is gone. */
  lostMs?: number;
}
