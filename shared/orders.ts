import { z } from "zod";
import type { ChangedLevels } from "./changed-levels.ts";
import type { Condition } from "./condition-text.ts";
import type { Reason } from "./refusals/wording.ts";
import type { IpcResult, OrderFate, Problem } from "./result.ts";
import type { ExecutionMode } from "./status.ts";

/** What a preview is about, whatever its lots and levels: another one with the same asks the same again. */
export interface PreviewSubject {
  /** As the audit log names it. */
  action: string;
  /** "*" for positions of several symbols; empty for a bundle of several. */
  symbol: string;
  side?: string;
  /** Of the order, or of a grid's orders. */
  type?: string;
  /** Of the orders that are cancelled together; none for every type. */
  order_types?: readonly string[];
  ticket?: number;
  grid_id?: number;
}

/** The answer of every preview; the figures of its kind stand beside these fields. */
export type TradePreview<Figures extends object = Record<string, unknown>> = Figures & {
  mode: ExecutionMode;
  about: PreviewSubject;
  account?: string;
  account_label?: string;
  confirm_token: string;
  expires_in_s: number;
  /** For a new order of their user: those like it that AIs have just sent. */
  also_sent?: readonly SentOrder[];
  /** The tokens of the same AI's earlier previews of this very request, of which only this one can be sent. */
  instead_of?: readonly string[];
  /** What the caller must do next. */
  next: string;
};

export interface ConfirmResult<Reply = Record<string, unknown>> {
  /** The mode in which the request went to the terminal. */
  mode: ExecutionMode;
  account?: string;
  /** What was confirmed, as its preview told it. */
  order?: string;
  /** False when the request was only validated. */
  executed: boolean;
  /** Only in LIVE. Of several orders: "unknown" if one is unknown, else "sent" if one was sent. */
  fate?: OrderFate;
  note?: string;
  /** Why the audit log could not be written. The order went through all the same. */
  audit_error?: string;
  /** The reasons of `audit_error`. */
  why?: readonly Reason[];
  result: Reply;
}

/** `sent` is false for a step that failed, and in DRY_RUN. */
export interface BundleStep extends Partial<Problem> {
  step: string;
  sent: boolean;
  /** Absent for a step that was only validated. */
  fate?: OrderFate;
  order?: number;
  deal?: number;
  /** Lots that were filled by the time of the answer. */
  filled_volume?: number;
  /** The positions of this step that were closed before it. */
  gone?: readonly number[];
  /** How many positions have closed, of several that close together. */
  closed?: number;
  changed?: ChangedLevels;
}

/**
 * Of the positions and orders of these steps: how many there are, went through, and did not; of the last, how many `unsure`
 * ones may have. One step may close several positions, and a part of them may stay open.
 */
export function countEntries(steps: readonly BundleStep[]) {
  const count = { total: 0, done: 0, failed: 0, unsure: 0 };
  for (const { step, closed, error, fate } of steps) {
    // Its label names each of them by a number.
    const entries = Math.max(1, step.match(/\d+/g)?.length ?? 0);
    const done = closed ?? (error === undefined ? entries : 0);
    const left = error === undefined ? 0 : entries - done;
    count.total += entries;
    count.done += done;
    count.failed += left;
    if (fate === "unknown") count.unsure += left;
  }
  return count;
}

interface Closed {
  ticket: number;
  /** Of those that were skipped; the reply's `warning` tells of "open", which the broker may still close, and of "refused". */
  reason?: string;
  /** Of those that were sent: the lots, where only a part has closed. */
  filled_volume?: number;
}

/** Of positions that close together, those of one list. The expert's reply comes as it sent it: an older one may give a number. */
export const closesOf = (closes: unknown): Closed[] => (Array.isArray(closes) ? closes : []);

/** How many orders and positions went through, of how many; nothing for a single order. */
export function countReply(reply: Record<string, unknown>): { done: number; total: number } | undefined {
  const { steps, would_close, sent = would_close, skipped } = reply;
  if (Array.isArray(steps)) return countEntries(steps);
  return Array.isArray(sent) ? { done: sent.length, total: sent.length + closesOf(skipped).length } : undefined;
}

/** Told after each step of a confirmation that sends several orders. */
export interface BundleProgress {
  token: string;
  /** 0 for a bulk action. */
  grid_id: number;
  account?: string;
  done: number;
  total: number;
  ok: number;
  failed: number;
  step: BundleStep;
}

/**
 * The notes that an account has of its quick clicks: those of Beast that aren't through yet, one at one click that is still
 * being checked, and those that weren't sent, which their user may not have read yet.
 */
export const CLICK_NOTE = z.enum(["beast", "one", "unsent"]);
export type ClickNote = z.output<typeof CLICK_NOTE>;

/** A quick click that has not become an order yet. */
export const WAITING_CLICK = z.object({ symbol: z.string(), side: z.enum(["BUY", "SELL"]), lot: z.number() });
export type WaitingClick = z.output<typeof WAITING_CLICK>;

/** A new order that has gone out, or may have, or was set to, while another one that was prepared waits for an answer. */
export interface SentOrder {
  /** Whose it is, as `senderText` knows them. None for the one who prepared the order that waits. */
  by?: string;
  /** Shared by the orders of one entry with several targets. */
  entry: string;
  account?: string;
  about: PreviewSubject;
  /** As a preview names it. */
  order: string;
  /** Lots; none for a grid. */
  volume?: number;
  /** Where it waits. */
  price?: number;
  /** It hasn't gone out yet, and does once this comes true. */
  condition?: Condition;
  /** Its answer was lost: nobody knows whether it has gone out. */
  unsure?: true;
}

/** A preview made by an AI client that may not send orders itself: the window offers it to the user. */
export interface SlipOffer {
  /** Tells the AI client that prepared it from every other. */
  client?: string;
  /** What that client calls itself. */
  name?: string;
  /** As a pause of AI orders names it. */
  ai?: string;
  /** When it was prepared. */
  at?: number;
  /** The conversation in AI Chat that it belongs to. */
  talk?: number;
  tool: string;
  preview: TradePreview;
  /** The new orders that have gone out since. */
  alsoSent?: readonly SentOrder[];
  /** Its user has put the slip aside, and it opens only when they ask for it. */
  aside?: boolean;
  /** Its user has sent it from a page that was loaded anew before the answer came. */
  sent?: {
    at: number;
    /** What was sent before it goes first. */
    waits?: boolean;
    answer?: IpcResult<ConfirmResult>;
  };
}

/**
 * What isn't a user's own no to a slip: they have answered another in its place, they pressed when it had only just appeared,
 * its terminal went away, AIs were paused or what it was about was closed or cancelled before they had answered, or they have
 * put it away when it couldn't be answered any more.
 */
export type NotMeant = "replaced" | "unread" | "cut" | "paused" | "gone" | "over";

export interface DrawingsChange {
  account: string | null;
  symbol: string;
}
