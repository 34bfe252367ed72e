import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Finding, TicketLevel, WatchTicket } from "../../shared/watch.ts";
import { NOISE, round } from "../analysis/round.ts";
import { exact } from "../analysis/sum.ts";
import type { Position, SymbolInfo } from "../bridge/records.ts";
import { LEFT_BEHIND } from "../desks/known-prices.ts";

type Quote = Pick<SymbolInfo, "bid" | "ask">;

export const fillPrice = ({ side }: Finding, { bid, ask }: Quote): number => (side === "buy" ? ask : bid);

/** What is wrong with a finding's prices; `price` is where its order would fill now. */
export function findingProblem({ side, order_type, entry, sl, tp }: Finding, price: number): Reason | undefined {
  if (order_type !== "market" && entry === undefined) return because("finding_without_entry", { type: order_type });
  const from = (order_type !== "market" && entry) || price;
  const buy = side === "buy";
  if (buy ? sl >= from : sl <= from) return because("finding_stop_side", { side, entry: from });
  if (tp !== undefined && (buy ? tp <= from : tp >= from)) return because("finding_target_side", { side, entry: from });
  const below = buy === (order_type === "limit");
  if (order_type === "market" || below === from < price) return undefined;
  return because("finding_entry_side", { order: `${side} ${order_type}`, below, price, entry: from });
}

/**
 * Whether the price has run from the one at which a market order was found, as it may while its AI thinks or the line is
 * down: bought so late, it would lose half as much again at its stop, or is halfway there already.
 */
export function priceLeft({ side, order_type, entry, sl, tp }: Finding, price: number): Reason | undefined {
  if (order_type !== "market" || entry === undefined) return undefined;
  const gone = side === "buy" ? price - entry : entry - price;
  if (Math.abs(gone) <= LEFT_BEHIND * Math.abs(entry - sl)) return undefined;
  if (gone < 0) return because("finding_near_stop", { found: entry, price, sl });
  const rewardAt = (from: number) => round(Math.abs(((tp ?? from) - from) / (from - sl)), 1);
  const reward = tp === undefined ? undefined : { now: rewardAt(price), before: rewardAt(entry) };
  return because("finding_price_left", { found: entry, price, reward });
}

/** Where `priceLeft` begins to say so, for the worse. */
export const worstPrice = ({ order_type, entry, sl }: Finding): number | undefined =>
  order_type === "market" && entry !== undefined ? exact(entry + LEFT_BEHIND * (entry - sl)) : undefined;

/** The broker rounds a stop by less than this part of the risk; whoever moves one moves it further. */
const ROUNDED = 0.01;

/** Some brokers open an order without its stop. What the first look doesn't find, nobody has removed. */
export const isStopUnset = ({ levels }: WatchTicket, { sl }: Pick<Position, "sl">): boolean =>
  levels === null && sl === 0;

type Shown = Pick<Position, "price_open" | "sl" | "tp">;

export const levelAt = (shown: Shown, level: TicketLevel): number =>
  level === "price" ? shown.price_open : shown[level];

/**
 * Whether anybody but its watch has changed this level of what a ticket has at the broker. One that is still where the last
 * look saw it wasn't: the terminal may be late to show what the watch has just done.
 */
export function isOfOthers(own: WatchTicket, level: TicketLevel, shown: Shown): boolean {
  const [put, is] = [own[`own_${level}`], levelAt(shown, level)];
  if (put === null) return true;
  if (own.levels === null && is === 0) return false;
  const rounded = Math.abs(shown.price_open - own.first_sl) * ROUNDED + NOISE;
  return is !== own.levels?.[level] && Math.abs(is - put) > rounded;
}

/**
 * Whether anybody but its watch has moved a waiting order. `own`: the price at which the watch placed it, and those to which
 * its AI has moved it since.
 */
export const isPriceOfOthers = ({ first_sl }: WatchTicket, price: number, own: readonly number[]): boolean =>
  own.every((each) => Math.abs(price - each) > Math.abs(each - first_sl) * ROUNDED + NOISE);

/** A stop may move towards profit, never back past where it started. */
export const pastStart = ({ side, first_sl }: WatchTicket, sl: number): boolean =>
  (side === "buy" ? first_sl - sl : sl - first_sl) > NOISE;
