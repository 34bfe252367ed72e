import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { equityState, marginState } from "../analysis/margin-state.ts";
import { moneyPerPrice, worthAt } from "../analysis/money-per-price.ts";
import { directionOf, orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { fills } from "../analysis/stress.ts";
import { sum } from "../analysis/sum.ts";
import type { AccountInfo, PendingOrder, PendingType, Position, Side, SymbolInfo } from "../bridge/records.ts";
import type { AccountReads } from "../broker/broker.ts";
import { fixed } from "./volume.ts";

/** A position of one symbol, or an order for one. */
export interface Holding {
  ticket?: number;
  side: Side;
  volume: number;
  /** Its result is counted from here: the price of now, or that of an order. */
  from: number;
  sl?: number;
  tp?: number;
  /** An open position: its margin is in the account's figures. */
  isOpen?: true;
  /** What an open position has made so far. */
  profit?: number;
  /** An order that fills only if the price comes to it. */
  waits?: PendingType;
  /** The broker's time when it was opened or placed, by whomever. */
  since?: number;
}

/** An account's figures, as the terminal or a tool tells them. */
export type Funds = Pick<AccountInfo, "currency" | "equity" | "margin" | "free_margin"> & {
  [Level in "margin_call_level" | "stop_out_level" | "stop_out_mode"]?: AccountInfo[Level] | null;
};

/** An account with what it holds of one symbol. */
export interface Standing {
  account: Funds;
  info: SymbolInfo;
  holdings: readonly Holding[];
  /** What an order takes for each lot once it fills; 0 while it isn't known. */
  marginPerLot: number;
}

export const ofPosition = (position: Omit<Position, "time">): Holding => {
  const { ticket, type: side, volume, price_current: from, sl, tp, profit } = position;
  return { ticket, side, volume, from, sl, tp, profit, isOpen: true };
};

export const ofOrder = (order: Omit<PendingOrder, "time_setup" | "time_expiration">): Holding => {
  const { ticket, type: waits, volume, price_open: from, sl, tp } = order;
  return { ticket, side: orderSide(waits), volume, from, sl, tp, waits };
};

/** What is open on the symbol and what waits there. */
export async function holdingsOn(
  broker: Pick<AccountReads, "getPositions" | "getPendingOrders">,
  symbol: string,
): Promise<Holding[]> {
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const ofSymbol = (one: { symbol: string }) => one.symbol === symbol;
  return [
    ...positions.filter(ofSymbol).map((position) => ({ ...ofPosition(position), since: position.time })),
    ...orders.filter(ofSymbol).map((order) => ({ ...ofOrder(order), since: order.time_setup })),
  ];
}

export type Quote = Pick<SymbolInfo, "bid" | "ask">;

/** The market as an order of this side fills at this price: with today's spread, which the order has then paid. */
export function filledAt(side: Side, price: number, { bid, ask }: Quote): Quote {
  const spread = ask - bid;
  return side === "BUY" ? { bid: price - spread, ask: price } : { bid: price, ask: price + spread };
}

const closingPrice = (side: Side, { bid, ask }: Quote): number => (side === "BUY" ? bid : ask);

/** The price at which it ends on the way: its own stop or target may come first. */
function endOf({ side, from, sl = 0, tp = 0 }: Holding, price: number): number {
  const level = price < from === (side === "BUY") ? sl : tp;
  const isOnTheWay = level > 0 && (level - price) * (level - from) < 0;
  return isOnTheWay ? level : price;
}

/**
 * The equity above such a share of the margin once the symbol stands there, while all others stand still. An order
 * that would help on the way may not fill.
 */
function leftAt({ account, info, holdings, marginPerLot }: Standing, quote: Quote, share: number): number {
  let left = account.equity - account.margin * share;
  for (const one of holdings) {
    const opening = one.side === "BUY" ? quote.ask : quote.bid;
    if (one.waits && !fills({ type: one.waits, price_open: one.from }, opening)) continue;
    const price = closingPrice(one.side, quote);
    const end = endOf(one, price);
    const worth = worthAt(end, info, account.currency);
    const moved = (end - one.from) * directionOf(one.side) * moneyPerPrice(info, one.volume);
    const result = moved * worth + (one.profit || 0) * (worth - 1);
    const margin = end === price && !one.isOpen ? one.volume * marginPerLot : 0;
    const change = result - margin * share;
    left += one.waits ? Math.min(0, change) : change;
  }
  return left;
}

/**
 * Warns of a stop that the broker's own stop-out comes before: one rule for a new order, a grid and a stop that moves.
 * `result` is what these bring at their `stops`.
 */
export function stopOutWarnings(standing: Standing, stops: readonly number[], result: number | null): Reason[] {
  const { account } = standing;
  const { equity, currency } = account;
  if (!(equity > 0 && result !== null && result < 0)) return [];
  const level = account.stop_out_level ?? 0;
  const [share, least] = account.stop_out_mode === "money" ? [0, level] : [level / 100, 0];
  const isFirst = stops.some((stop) => leftAt(standing, { bid: stop, ask: stop }, share) < least - NOISE);
  return isFirst ? [because("stop_beyond_equity", { loss: -result, equity, currency })] : [];
}

/** Warns of an order, or a grid, that leaves a margin level close to the broker's margin call. */
export function marginCallWarnings(account: Funds, level: number): Reason[] {
  const { equity, currency } = account;
  const call = account.margin_call_level ?? 0;
  const after = { ...account, margin_level_pct: level };
  if (equityState(after) !== "ok") {
    return [because("near_margin_call_in_money", { equity: fixed(equity, 2), call, currency })];
  }
  return marginState(after) === "ok" ? [] : [because("near_margin_call", { level: fixed(level, 0), call })];
}

/**
 * What positions that close on the way give back of their margin. That of a hedge needn't fall with one of its sides. The
 * broker's stop-out may come before they close, so nobody counts on it there.
 */
export function freedAt({ account, holdings, marginPerLot }: Standing, quote: Quote): number {
  const open = holdings.filter((one) => one.isOpen);
  if (open.some(({ side }) => side !== open[0].side)) return 0;
  const closed = open.filter((one) => {
    const price = closingPrice(one.side, quote);
    return endOf(one, price) !== price;
  });
  return Math.min(account.margin, marginPerLot * sum(closed, ({ volume }) => volume));
}

/** The margin that is free once the symbol stands there; below 0 where some is missing. */
export function freeAt(standing: Standing, quote: Quote): number {
  return fixed(leftAt(standing, quote, 1) + freedAt(standing, quote), 2);
}

/** The margin level in percent once the symbol stands there. */
export function levelAt(standing: Standing, quote: Quote): number {
  const equity = leftAt(standing, quote, 0);
  const margin = equity - leftAt(standing, quote, 1) - freedAt(standing, quote);
  return margin > 0 ? (equity / margin) * 100 : Number.POSITIVE_INFINITY;
}

/** The same for entries whose stop moves, and with it perhaps the price of an order. */
export async function movedStopWarnings(
  { broker, opts }: { broker: AccountReads; opts: { log?: (...words: string[]) => void } },
  info: SymbolInfo,
  tickets: readonly number[],
  moved: { sl: number; from?: number },
  result: number | null,
): Promise<Reason[]> {
  try {
    const [account, held] = await Promise.all([broker.getAccount(), holdingsOn(broker, info.symbol)]);
    const holdings = held.map((one) => {
      if (!tickets.includes(one.ticket!)) return one;
      return one.isOpen ? { ...one, sl: moved.sl } : { ...one, ...moved, waits: undefined };
    });
    return stopOutWarnings({ account, info, holdings, marginPerLot: 0 }, [moved.sl], result);
  } catch (error) {
    // A stop can be set all the same.
    opts.log?.(`whether the stop-out comes before a stop on ${info.symbol} could not be read:`, errorText(error));
    return [];
  }
}
