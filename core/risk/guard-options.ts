import type { BundleProgress } from "../../shared/orders.ts";
import type { Rules } from "../call/may.ts";
import type { OrderMagic } from "./magic.ts";

export interface GuardOptions {
  /** The expert's own magic number: it tells this program's entries from others where the expert marks none. */
  magic: number;
  /** The mode to start in; `setDryRun` changes it. */
  dryRun: boolean;
  orderMagic?: () => OrderMagic;
  /** The rules that decide who may prepare and send orders. */
  rules: () => Rules;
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
