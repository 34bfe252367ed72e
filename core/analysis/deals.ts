import type { Deal, Side } from "../bridge/records.ts";
import { groupBy } from "./group-by.ts";
import { NOISE, round } from "./round.ts";
import { exact, sum } from "./sum.ts";

const TRADE_TYPES: ReadonlySet<string> = new Set(["BUY", "SELL"]);
const COST_TYPES: ReadonlySet<string> = new Set(["COMMISSION", "INTEREST", "CHARGE"]);

export const isTrade = ({ type }: Pick<Deal, "type">): boolean => TRADE_TYPES.has(type);

export const isClosing = (deal: Deal): boolean => isTrade(deal) && deal.entry !== "IN";

/** Lent by the broker: capital to trade with, but no part of the balance. */
export const isCredit = ({ type }: Deal): boolean => type === "CREDIT" || type === "BONUS";

/** The balance that the broker carried over when it archived older deals. */
export const isCarried = ({ type, comment }: Deal): boolean => type === "CORRECTION" && /archiv/i.test(comment);

/** A commission, interest or charge that the broker books as a deal of its own: for trading, though no trade. */
export const isCost = ({ type }: Pick<Deal, "type">): boolean => COST_TYPES.has(type);

/** Money paid in or out, which is neither won nor lost. */
export const isFlow = (deal: Deal): boolean => !isTrade(deal) && !isCost(deal) && !isCredit(deal);

/** What stands for an AI beside a deal that closes: the deal's own type is the side on which it trades, and a BUY closes a SELL. */
export function closedType({ type, entry }: { type?: unknown; entry?: unknown }): { position_type?: Side } {
  if (entry === "IN" || (type !== "BUY" && type !== "SELL")) return {};
  return { position_type: type === "BUY" ? "SELL" : "BUY" };
}

export const dealNet = ({ profit, swap, commission, fee = 0 }: Deal): number => exact(profit + swap + commission + fee);

/**
 * What the broker has charged for a lot of this symbol, from opening to closing, the last time that a position was closed
 * whole; undefined if no such position is known. `entry`: for that side of it alone.
 */
export function lastCommission(deals: readonly Deal[], symbol: string, entry?: "OUT"): number | undefined {
  const positions = groupBy(
    deals.filter((deal) => deal.symbol === symbol && isTrade(deal)),
    ({ position_id }) => position_id,
  );
  const has = (ofOne: readonly Deal[], entry: Deal["entry"]) => ofOne.some((deal) => deal.entry === entry);
  const whole = [...positions.values()].findLast(
    (ofOne) => has(ofOne, "OUT") && !has(ofOne, "OUT_BY") && exact(lotsLeft(ofOne)) === 0,
  );
  if (!whole) return undefined;
  const charged = entry ? whole.filter((deal) => deal.entry === entry) : whole;
  // Each lot was traded twice: to open and to close it.
  const lots = sum(charged, ({ volume }) => volume) / (entry ? 1 : 2);
  return exact(-sum(charged, ({ commission, fee = 0 }) => commission + fee) / lots);
}

/** What an account holds after all of its deals. */
export const balanceAfter = (deals: readonly Deal[]): number =>
  sum(deals, (deal) => (isCredit(deal) ? 0 : dealNet(deal)));

/** Whether a balance rebuilt from deals is further from the broker's than cents and roundings explain. */
export const balanceDisagrees = (rebuilt: number, balance: number): boolean =>
  Math.abs(round(balance - rebuilt)) > Math.max(1, Math.abs(balance) * 0.001);

/**
 * Not every history has reasons: that the broker has closed a position stands in the deal's comment, as "[sl 1.0852]".
 * Another expert may call its own closing "TP1".
 */
export function closedByBroker({ entry, comment }: Pick<Deal, "entry" | "comment">): string | undefined {
  const [, hit, stopOut] = (entry === "OUT" && /^\[(sl|tp|so)\b|^(so)(?![\w-])/i.exec(comment ?? "")) || [];
  return (hit ?? stopOut)?.toUpperCase();
}

/** What MT5 gives as the reason of a close that somebody asked for, in it or through a program. */
const ASKED = ["CLIENT", "MOBILE", "WEB", "EXPERT"];

export const wasAskedFor = ({ reason = "" }: Pick<Deal, "reason">): boolean => ASKED.includes(reason);

/** What has closed a position, also where only the deal's comment tells it. */
export const closedFor = (deal: Deal): string | undefined => closedByBroker(deal) ?? deal.reason;

/** Whether somebody has made it in MT5 itself. */
export const isByHand = (deal: Deal): boolean => ["CLIENT", "MOBILE", "WEB"].includes(closedFor(deal) ?? "");

/** Where the stop stood that closed a position, as the deal's comment tells it. */
export function stopHit(deal: Pick<Deal, "entry" | "comment">): number | undefined {
  if (closedByBroker(deal) !== "SL") return undefined;
  return Number(/^\[sl ([\d.]+)\]/i.exec(deal.comment)?.[1]) || undefined;
}

/** Where a position was opened and its stop stood in the end, as far as its deals tell it. */
export function levelsOf(deals: readonly Deal[], ticket: number): { price?: number; sl?: number } {
  const own = inTimeOrder(deals.filter(({ position_id }) => position_id === ticket));
  const last = own.findLast(isClosing);
  return { price: own.find(({ entry }) => entry === "IN")?.price, sl: last && stopHit(last) };
}

interface Filling extends Pick<Deal, "ticket" | "order" | "position_id" | "entry"> {
  time: number | string;
}

/**
 * All that the order of this deal was filled by; none while the deal isn't listed. Older experts don't tell whose deals
 * they are: a position has one order that opened it, but may be closed by many.
 */
export function filledWith<One extends Filling>(deals: readonly One[], ticket: number): One[] {
  const named = deals.find((deal) => deal.ticket === ticket);
  if (!named) return [];
  return deals.filter(({ order, position_id, entry, time }) =>
    named.order
      ? order === named.order
      : position_id === named.position_id && entry === named.entry && (entry === "IN" || time === named.time),
  );
}

/**
 * The lots that a deal has closed of a position that `held` so many; it has opened its others. On a netting account one deal can
 * do both: it turns the position round. Where nobody knows what was open, it counts as a close.
 */
export function lotsClosed({ entry, volume }: Pick<Deal, "entry" | "volume">, held: number): number {
  if (entry === "IN") return 0;
  return entry === "INOUT" && held > NOISE ? exact(Math.min(held, volume)) : volume;
}

/** The lots that these deals, the oldest first, have left open. */
export const lotsLeft = (deals: readonly Deal[]): number =>
  deals.filter(isTrade).reduce((held, deal) => held + deal.volume - 2 * lotsClosed(deal, held), 0);

/** Whether these deals close all that they opened. */
export const allClosed = (deals: readonly Deal[]): boolean => deals.some(isClosing) && lotsLeft(deals) <= NOISE;

/** A copy in the order in which they happened. */
export const inTimeOrder = (deals: readonly Deal[]): Deal[] =>
  deals.toSorted((a, b) => a.time - b.time || a.ticket - b.ticket);
