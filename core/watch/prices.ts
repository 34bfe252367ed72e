import type { Finding, WatchTicket } from "../../shared/watch.ts";
import type { SymbolInfo } from "../bridge/records.ts";

type Quote = Pick<SymbolInfo, "bid" | "ask">;

/** A tolerance against the noise of binary fractions. */
export const NOISE = 1e-9;

export const fillPrice = ({ side }: Finding, { bid, ask }: Quote): number => (side === "buy" ? ask : bid);

/** What is wrong with a finding's prices; `price` is where its order would fill now. */
export function findingProblem({ side, order_type, entry, sl, tp }: Finding, price: number): string | null {
  if (order_type !== "market" && entry === undefined) return `a ${order_type} order needs an entry price`;
  const from = entry ?? price;
  const buy = side === "buy";
  if (buy ? sl >= from : sl <= from) {
    return `the stop loss of a ${side} must be ${buy ? "below" : "above"} the entry (${from})`;
  }
  if (tp !== undefined && (buy ? tp <= from : tp >= from)) {
    return `the take profit of a ${side} must be ${buy ? "above" : "below"} the entry (${from})`;
  }
  const waitsBelow = buy === (order_type === "limit");
  if (order_type === "market" || waitsBelow === from < price) return null;
  return `a ${side} ${order_type} waits ${waitsBelow ? "below" : "above"} the price (${price}), not at ${entry}`;
}

/** The void level, once the price has reached it. A symbol without a price has reached nothing. */
export function voidPassed({ side, void_beyond: level }: Finding, { bid, ask }: Quote): number | undefined {
  return level !== undefined && bid > 0 && (side === "buy" ? bid <= level : ask >= level) ? level : undefined;
}

/** A stop may move towards profit, never back past where it started. */
export const pastStart = ({ side, first_sl }: WatchTicket, sl: number): boolean =>
  (side === "buy" ? first_sl - sl : sl - first_sl) > NOISE;
