import type { ChangedLevels } from "../../../shared/changed-levels.ts";
import { because, reasonsOf } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { NOISE } from "../../analysis/round.ts";
import type { PendingOrder, Position, Side, TradeCheck, TradeRequest } from "../../bridge/records.ts";
import { isOfLine } from "../../broker/line.ts";
import { byAi } from "../../call/call.ts";
import type { AutoRule } from "../auto-stops.ts";
import type { Costly } from "../costly.ts";
import type { TradeGuard } from "../guard.ts";
import { noteOwnLevels } from "../left-to-user.ts";
import { magicProblem } from "../magic.ts";
import { marginLacking } from "../margin-lacking.ts";
import { whyInvalid } from "../off-tick.ts";
import type { Holding } from "../stop-out.ts";
import { fixed, type LotSizes } from "../volume.ts";

/** The expert's validation: its figures, "ok" where it gives none, "skipped" where it only happens with the send. */
export type BrokerCheck = TradeCheck | "ok" | "skipped";

/** What a preview shows beside its frame. */
export interface Figures {
  order: string;
  broker_check?: BrokerCheck;
  /** Of its warnings. */
  why?: readonly Reason[];
  /** Of what closes, at the price of the preview. */
  estimated_result?: number;
  /** Of a changed position or waiting order; null without a target. */
  result_at_tp?: number | null;
}

/** A checked request, ready to be kept under a token. */
export interface Prepared<F extends Figures = Figures> {
  request: TradeRequest;
  symbol: string;
  /** Of several positions. */
  symbols?: readonly string[];
  figures: F;
  /** The price at which a market order would be filled now. */
  entry?: number;
  /** The price that its user saw as they clicked. */
  clicked?: number;
  /** For a change: what the entry had. */
  seen?: OrderChange;
  /** For a change of a position, or its automatic stop: what its preview told of it; none where nobody has read that. */
  opened?: Pick<Position, "type" | "price_open">;
  /** For an automatic stop: the rule that the position had; none if that wasn't to be read. */
  ruled?: AutoRule;
  /** For a change: the entry would have more to lose, so whoever may make no new order may not do this either. */
  raisesRisk?: boolean;
  /** For a change of a stop: that an automatic rule moves it back. Whoever is told that it was changed reads it again. */
  goesBack?: Reason;
  /** The whole grid that the entry belongs to is changed, and was checked as one trade. */
  ofGrid?: boolean;
  /** For a new order: the entry with several targets that it is a part of. */
  bracket?: string;
  /** For a new order that nobody reads of before it is sent: the lots that enter with it, at the same stop. */
  unread?: number;
  /** And without a stop: where its idea is over. */
  wrongAt?: number;
  /** And what surely costs its owner. */
  costly?: Costly;
  /** The minutes after which the broker removes the order, counted from now. */
  removedAfter?: number;
  /** When it is too old to leave, by the guard's clock. */
  leavesBy?: number;
  /** For the close of one position: what it held, and when that was read. */
  held?: Held;
  /** The same for the close of several. */
  heldEach?: HeldEach;
  /** For a close of gains alone: the positions that had one. */
  gains?: readonly number[];
  /** For a cancel: the order as it was read. */
  waited?: WaitingOrder;
  /** For the close of one position whose caller has named the lots. */
  part?: AskedPart;
  /** For the close of one position: the lots that its symbol takes. */
  lots?: LotSizes;
  /** The tokens of earlier orders like it whose answers were lost: its reader is told what is known of them. */
  earlier?: readonly string[];
  /** For a new order: the open positions that it goes against. */
  against?: readonly Holding[];
  /** For a new order: the margin level that it leaves, where its preview warns of that. */
  marginLevel?: number;
}

/** A position that is to close, as it was read. */
export interface HeldPosition {
  side: Side;
  volume: number;
}

export interface Held extends HeldPosition {
  at: number;
  /** Its user has read that in the slip, and pressed there. */
  inSlip?: true;
}

/** A waiting order that is to be cancelled, as it was read at that time. */
export interface WaitingOrder extends Pick<PendingOrder, "type" | "volume" | "price_open"> {
  /** The lots of it that had filled before, and are open. */
  filled: number;
  at: number;
}

/** So many lots of a position are to close; `since`: when that was asked for. */
export interface AskedPart {
  ticket: number;
  volume: number;
  since: number;
}

export interface HeldEach {
  /** By ticket. */
  of: ReadonlyMap<number, HeldPosition & { symbol: string }>;
  /** Absent where all that is open is to close, whatever it is by then. */
  at?: number;
  inSlip?: true;
}

/** Has the expert validate the request; nothing is sent. */
export async function brokerCheck(guard: TradeGuard, request: TradeRequest, symbol: string): Promise<BrokerCheck> {
  await refuseUnmarked(guard, request, symbol);
  try {
    return (await guard.broker.trade(request, true)).check ?? "ok";
  } catch (error) {
    // A broken line is no refusal: a caller that can wait tries again.
    if (isOfLine(error)) throw error;
    const invalid = await whyInvalid(guard, request, symbol, error);
    const left = request.action === "modify" ? noteOwnLevels(guard, request, true) : [];
    // The refusal holds without them.
    const lacking = await marginLacking(guard, request, symbol, error).catch(() => []);
    throw guard.refusal(request, symbol, [...(invalid.length > 0 ? invalid : reasonsOf(error)), ...lacking, ...left]);
  }
}

/**
 * The check of a close or a cancel. In LIVE nobody waits for one whose preview isn't read before it is sent: it would tell
 * only what the send tells, while the price runs or the order fills. `unread`: an AI's previews are read, by it or its user.
 */
export async function exitCheck(
  guard: TradeGuard,
  request: TradeRequest,
  symbol: string,
  unread = !byAi(),
): Promise<BrokerCheck> {
  if (guard.mode !== "LIVE" || !unread) return brokerCheck(guard, request, symbol);
  await refuseUnmarked(guard, request, symbol);
  return "skipped";
}

/** Refuses what the expert could not tell from the entries of others. */
export async function refuseUnmarked(guard: TradeGuard, request: TradeRequest, symbol: string): Promise<void> {
  const problem = await magicProblem(guard, request);
  if (problem) throw guard.refusal(request, symbol, [problem]);
}

/** The result if the price gets to `level`, for a level that is there; `swap`: what the position was charged so far. */
export function resultAt(
  level: number,
  from: number,
  dir: number,
  perPrice: (level: number) => number,
  swap = 0,
): number | null {
  return level ? fixed((level - from) * dir * perPrice(level) + swap, 2) : null;
}

/** What of the results in a preview is swap, where that is worth a cent: the price may have moved the other way. */
export const swapIncluded = (swap: number) => {
  const swap_included = fixed(swap, 2);
  return swap_included ? { swap_included } : {};
};

/** 0 removes a level, an absent one stays. */
export interface Levels {
  sl?: number;
  tp?: number;
}

/** The same for a waiting order. */
export interface OrderChange extends Levels {
  price?: number;
}

/** A level before and after. One that `stays` isn't sent: it will be what the entry has by then. */
export const levelChange = (from: number, to: number | undefined) =>
  to === undefined ? { from, to: from, stays: true as const } : { from, to };

/** For how long an AI may still ask again for what had no answer, though others have changed or ended that since. */
export const ASKED_AGAIN_MS = 3_600_000;

/** For an AI that asks once more for a change without an answer: what others have changed since would be put back. */
export function putBackWarnings(
  { audit, opts }: TradeGuard,
  { ticket, price_open: price, sl, tp }: Pick<PendingOrder, "ticket" | "price_open" | "sl" | "tp">,
  change: OrderChange,
): Reason[] {
  if (!byAi()) return [];
  const levels = [
    ["price", "price", price],
    ["sl", "stop loss", sl],
    ["tp", "take profit", tp],
  ] as const;
  return levels.flatMap(([level, what, now]) => {
    const { [level]: to } = change;
    if (to === undefined || Math.abs(to - now) < NOISE) return [];
    const lost = audit.lostChange(opts.accountKey ?? "", ticket, level, to, ASKED_AGAIN_MS);
    if (!lost || Math.abs(lost.from - now) < NOISE) return [];
    return [because("level_changed_by_others", { what, now, to, ...(lost.ai && { ai: lost.ai }) })];
  });
}

/** What a change does to the levels that it sends. */
export function changedLevels({ request, seen = {} }: Pick<Prepared, "request" | "seen">): ChangedLevels | undefined {
  if (request.action !== "modify" && request.action !== "modify_order") return undefined;
  const sent: OrderChange = request;
  const changes = (["price", "sl", "tp"] as const).flatMap((level) => {
    const { [level]: to } = sent;
    const { [level]: from = 0 } = seen;
    return to === undefined || to === from ? [] : [[level, { from, to }]];
  });
  return changes.length > 0 ? Object.fromEntries(changes) : undefined;
}
