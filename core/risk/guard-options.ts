import type { BundleProgress, SentOrder } from "../../shared/orders.ts";
import type { WaitingConditional } from "../../shared/refusals/orders.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TicketWatch } from "../../shared/watch.ts";
import type { Rules } from "../call/may.ts";
import type { Sender } from "./also-sent.ts";
import type { OrderMagic } from "./magic.ts";

interface Trouble {
  /** A position that isn't as it was promised, or a close that was refused. */
  event: "warning" | "refused";
  symbol: string;
  why: readonly Reason[];
  /** The broker's time at which it happened, if not just now. */
  time?: number;
  /** The id of the conditional order that it is about. */
  conditional?: number;
  /** The AI whose order it was (`lastingName`). */
  ai?: string;
}

export interface Wish {
  text: string;
  /** When its user has written it: "no trades today" holds on that day. */
  at: string;
}

/** What holds for every desk that works on the account. */
export interface Wishes {
  /** The standing preferences that its user has written. */
  preferences: readonly Wish[];
  /** What they have written of late into the notes of AIs. */
  notes: readonly Wish[];
  mayBeReal: boolean;
}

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
  /** What its user calls the account, while they have several. */
  accountAmongOthers?: () => string | undefined;
  /** What its user calls the account of the same login whose own limits they may believe to hold here, if there is one. */
  limitsLeft?: () => string | undefined;
  /** What its user calls another connected account that has the position or order with this ticket, if one has. */
  holderElsewhere?: (ticket: number) => Promise<string | undefined>;
  /** Something went otherwise than its user expects, whoever sent it. */
  onTrouble?: (trouble: Trouble) => void;
  /** All orders and positions of the team case that has this one, while the AI team looks after it. */
  teamCase?: (ticket: number) => readonly number[] | undefined;
  /** The conditional orders that wait on the account for this symbol. */
  conditionalsOn?: (symbol: string) => readonly WaitingConditional[];
  /** Whether this conditional order, whose answer was lost, is known by now to be gone without having been sent. */
  isTakenBack?: (conditional: number) => boolean;
  /** All that holds now, or only what they have written `since` then. */
  wishes?: (since?: string) => Wishes;
  watchOf?: (ticket: number) => TicketWatch | undefined;
  /** For a desk whose order is about to leave: orders by AI are paused if this data is older than what the desks have sent. */
  pauseIfOlder?: () => Promise<void>;
  /** The tickets of the deals that this program knows of between two of the broker's times. */
  dealsBetween?: (since: number, until: number) => readonly number[];
  onBundleProgress?: (progress: BundleProgress) => void;
  /** An AI sends the order with this token by itself, right now. */
  onAiSends?: (token: string) => void;
  /** What was confirmed in the window with this token has to wait for what was sent before it, or its turn has come. */
  onTurn?: (token: string, hasCome: boolean) => void;
  /** The program has looked for the order with this token, whose answer was lost or left something open. */
  onLookedFor?: (token: string) => void;
  /** These are being closed or cancelled, or all positions are: what waits elsewhere to open more of the same must not. */
  onEnding?: (tickets?: readonly number[]) => void;
  /** Whether the program is ending: what the expert is told now holds until the next start, maybe for days. */
  isEnding?: () => boolean;
  /** A new order has gone out, or may have, whichever way. */
  onNewOrder?: (by: Sender, order: SentOrder) => void;
  log?: (...words: string[]) => void;
  /** Milliseconds. */
  now?: () => number;
  /** The pause between two looks for a terminal that is gone. */
  lostMs?: number;
  /** How long a broker that has timed out may still carry out an order. */
  lateMs?: number;
}
