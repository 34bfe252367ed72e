import type { BrokerCandle, Deal, Position } from "../bridge/records.ts";
import { inTimeOrder, isCarried, isTrade } from "./deals.ts";
import { EquityBooks, type Leg } from "./equity-books.ts";
import { groupBy } from "./group-by.ts";
import { lotsOf } from "./positions.ts";
import { round } from "./round.ts";
import type { Steps } from "./steps.ts";
import { exact, sum } from "./sum.ts";

/*
 * The terminal keeps no past equity. It is estimated by replaying the deals candle by candle and valuing what was open
 * at the candle's prices; swap on open positions and the spread are not in it.
 */

const MOST_BARS = 1000;
const DEALS_A_STEP = 2000;

export interface EquityPoint {
  /** When its candle opened. */
  time: number;
  balance: number;
  equity: number;
  /** At the worst price inside the candle. */
  equity_low: number;
  floating: number;
  open_lots: number;
}

export interface EquityStats {
  max_drawdown: number;
  max_drawdown_pct: number | null;
  max_drawdown_time: number | null;
  peak_before_drawdown: number | null;
  min_equity: number | null;
  min_equity_time: number | null;
  worst_floating: number;
  worst_floating_time: number | null;
  max_open_lots: number;
}

export interface EquityEstimate {
  points: EquityPoint[];
  stats: EquityStats;
  /** Symbols that were open at some point without a candle or a tick value, and count as 0 there. */
  unvalued_symbols: string[];
}

/** The finest candles of which one request covers so many days. */
export function equityTimeframe(days: number): { tf: "H1" | "H4" | "D1"; seconds: number; bars: number } {
  if (days * 24 <= 950) return { tf: "H1", seconds: 3600, bars: Math.ceil(days * 24) + 30 };
  if (days * 6 <= 950) return { tf: "H4", seconds: 14_400, bars: Math.ceil(days * 6) + 12 };
  return { tf: "D1", seconds: 86_400, bars: MOST_BARS };
}

export function tradedSymbols(deals: readonly Deal[], positions: readonly Position[]): Set<string> {
  return new Set([...deals.filter(isTrade), ...positions].map(({ symbol }) => symbol).filter(Boolean));
}

export function* equitySteps(
  deals: readonly Deal[],
  positions: readonly Position[],
  candles: ReadonlyMap<string, readonly BrokerCandle[]>,
  barSeconds: number,
  valuePerPoint: ReadonlyMap<string, number>,
  /** Where the curve begins. Earlier candles only tell what was open by then, and at which price. */
  from = 0,
): Steps<EquityEstimate> {
  const events = withCarriedFirst(deals);
  yield;
  const known = new Set(deals.filter((deal) => isTrade(deal) && deal.entry === "IN").map((deal) => deal.position_id));
  yield;
  // A reversal gives a position a new ticket, but its deals keep the old one. It is the only position of its symbol.
  const reversed = new Set(deals.filter(({ entry }) => entry === "INOUT").map(({ symbol }) => symbol));
  const older = positions.filter(({ ticket, symbol }) => !known.has(ticket) && !reversed.has(symbol));
  const start = Math.min(...[...events.slice(0, 1), ...older].map(({ time }) => time)) - barSeconds;
  const bars = [...candles]
    .flatMap(([symbol, list]) => list.filter(({ time }) => time >= start).map((candle) => ({ symbol, candle })))
    .sort((a, b) => a.candle.time - b.candle.time);

  const books = new EquityBooks();
  const latest = new Map<string, BrokerCandle>();
  const unvalued = new Set<string>();
  const flows: number[] = [];
  let next = 0;
  const points: EquityPoint[] = [];
  for (const [time, opened] of groupBy(bars, ({ candle }) => candle.time)) {
    const end = time + barSeconds;
    let flow = 0;
    while (next < events.length && events[next].time < end) {
      flow += books.apply(events[next++]);
      if (next % DEALS_A_STEP === 0) yield;
    }
    for (const position of older) if (position.time < end) books.hold(position);
    for (const { symbol, candle } of opened) latest.set(symbol, candle);
    if (time < from) continue;
    flows.push(flow);

    const values = [...groupBy([...books.legs.values()], ({ symbol }) => symbol)].flatMap(([symbol, legs]) => {
      const [candle, perPoint] = [latest.get(symbol), valuePerPoint.get(symbol)];
      if (candle && perPoint) return valueOver(candle, legs, perPoint);
      unvalued.add(symbol);
      return [];
    });
    const capital = books.balance + books.credit;
    const floating = sum(values, ({ close }) => close);
    points.push({
      time,
      balance: round(books.balance),
      equity: round(capital + floating),
      equity_low: round(capital + sum(values, ({ worst }) => worst)),
      floating: round(floating),
      open_lots: lotsOf(values),
    });
  }
  // Without a single candle there is no curve, which must not read as an account that never had a drawdown.
  if (points.length === 0) for (const symbol of tradedSymbols(deals, positions)) unvalued.add(symbol);
  return { points, stats: statsOf(points, flows), unvalued_symbols: [...unvalued] };
}

/** A carried balance was there from the start, whenever the broker booked it. */
function withCarriedFirst(deals: readonly Deal[]): Deal[] {
  const first = deals.reduce((time, deal) => Math.min(time, deal.time), Number.POSITIVE_INFINITY);
  return inTimeOrder(deals.map((deal) => (isCarried(deal) ? { ...deal, time: first } : deal)));
}

/**
 * A symbol's legs are valued together: the two sides of a hedge never have their worst price at the same moment. Of the
 * candle in which a leg was opened only the way from its price to the close counts: the rest may have been before it.
 */
function valueOver({ time, low, high, close }: BrokerCandle, legs: readonly Leg[], perPoint: number) {
  const seen = (price: number, leg: Leg) =>
    leg.since < time ? price : Math.min(Math.max(price, Math.min(leg.price, close)), Math.max(leg.price, close));
  const at = (price: number) =>
    perPoint * sum(legs, (leg) => leg.direction * leg.volume * (seen(price, leg) - leg.price));
  return { close: at(close), worst: Math.min(at(low), at(high), at(close)), volume: lotsOf(legs) };
}

function statsOf(points: readonly EquityPoint[], flows: readonly number[]): EquityStats {
  const stats: EquityStats = {
    max_drawdown: 0,
    max_drawdown_pct: null,
    max_drawdown_time: null,
    peak_before_drawdown: null,
    min_equity: null,
    min_equity_time: null,
    worst_floating: 0,
    worst_floating_time: null,
    max_open_lots: 0,
  };
  let peak = 0;
  points.forEach(({ time, equity, equity_low, floating, open_lots }, i) => {
    // The peak moves with what is paid in or out: a withdrawal is no drawdown, a deposit no recovery.
    peak = i === 0 ? equity : exact(peak + flows[i]);
    const drawdown = round(peak - equity_low);
    if (drawdown > stats.max_drawdown) {
      stats.max_drawdown = drawdown;
      stats.max_drawdown_pct = peak > 0 ? round((100 * drawdown) / peak) : null;
      stats.max_drawdown_time = time;
      stats.peak_before_drawdown = round(peak);
    }
    if (stats.min_equity === null || equity_low < stats.min_equity) {
      stats.min_equity = equity_low;
      stats.min_equity_time = time;
    }
    const worstFloating = round(equity_low - equity + floating);
    if (worstFloating < stats.worst_floating) {
      stats.worst_floating = worstFloating;
      stats.worst_floating_time = time;
    }
    stats.max_open_lots = Math.max(stats.max_open_lots, open_lots);
    peak = Math.max(peak, equity);
  });
  return stats;
}

/** About `max` evenly spread points; the last one and those that `keep` accepts are among them. */
export function thin<T>(points: readonly T[], max: number, keep: (point: T) => boolean): T[] {
  const step = Math.ceil(points.length / max);
  return points.filter((point, i) => i % step === 0 || i === points.length - 1 || keep(point));
}
