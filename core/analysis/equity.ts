import type { BrokerCandle, Deal, Position } from "../bridge/records.ts";
import { inTimeOrder, isCarried, isTrade } from "./deals.ts";
import { EquityBooks, floatingAt, type Holding } from "./equity-books.ts";
import { groupBy } from "./group-by.ts";
import { DAY, weekdayOf } from "./performance/days.ts";
import { SincePeak } from "./performance/since-peak.ts";
import { round } from "./round.ts";
import type { Steps } from "./steps.ts";
import { exact, sum } from "./sum.ts";
import { swapNights } from "./swap-nights.ts";

/*
 * The terminal keeps no past equity. It is estimated by replaying the deals candle by candle and valuing what was open
 * at the candle's prices, with each symbol's usual spread and the swap of the nights until then.
 */

const MOST_BARS = 1000;
/** So many candles cover a period, with room for what comes before it. */
const BARS_OF_PERIOD = 950;
const DEALS_A_STEP = 2000;

export interface EquityPoint {
  /** When its candle closed. The account stood so then. */
  time: number;
  balance: number;
  equity: number;
  /** At the worst price inside the candle. */
  equity_low: number;
  floating: number;
  open_lots: number;
}

/** An account's equity at one moment, as its terminal told it. */
export interface RecordedEquity {
  time: number;
  equity: number;
  floating: number;
}

/** The times are when a candle opened: nobody knows the moment within it. */
export interface EquityStats {
  max_drawdown: number;
  max_drawdown_pct: number | null;
  max_drawdown_time: number | null;
  peak_before_drawdown: number | null;
  /** Between that peak and the low; below 0 for withdrawals. It is no part of the drawdown. */
  paid_since_peak: number;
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

interface SinceEstimate {
  /** How far the account is below its latest peak, now that it is worth so much. */
  fallenTo(equity: number): { drawdown: number; drawdown_pct: number };
}

/** The finest candles of which one request covers so many days. */
export function equityTimeframe(days: number): { tf: "H1" | "H4" | "D1"; seconds: number; bars: number } {
  if (days * 24 <= BARS_OF_PERIOD) return { tf: "H1", seconds: 3600, bars: Math.ceil(days * 24) + 30 };
  if (days * 6 <= BARS_OF_PERIOD) return { tf: "H4", seconds: 14_400, bars: Math.ceil(days * 6) + 12 };
  return { tf: "D1", seconds: 86_400, bars: MOST_BARS };
}

/** From then on, a curve is valued by shorter candles than its own. */
export interface Finer {
  from: number;
  seconds: number;
}

/**
 * The newest days of a long curve are valued by the candles that a curve of these days alone has, the finest last: a fall
 * that a short period tells is in every longer one.
 */
export function finerTimeframes(now: number, barSeconds: number) {
  return [14_400, 3600]
    .filter((seconds) => seconds < barSeconds)
    .map((seconds) => {
      const from = Math.ceil((now + DAY - BARS_OF_PERIOD * seconds) / DAY) * DAY;
      return { from, ...equityTimeframe((now - from) / DAY + 1) };
    });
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
  /** Oldest first, up to now: what the account is known to have had. */
  recorded: readonly RecordedEquity[] = [],
  /** The balance before the first of the deals, where older ones are missing. */
  opening = 0,
  finer: readonly Finer[] = [],
  /** By symbol: how far the ask usually is above the bid. */
  spreads: ReadonlyMap<string, number> = new Map(),
): Steps<EquityEstimate & SinceEstimate> {
  const events = withCarriedFirst(deals);
  yield;
  // A broker may give a position another ticket, but its deals keep the first one. It began with one of them all the same.
  const beginningOf = ({ symbol, type, time }: Deal | Position) => `${symbol} ${type} ${time}`;
  const known = new Set(
    deals
      .filter((deal) => isTrade(deal) && deal.entry === "IN")
      .flatMap((deal) => [deal.position_id, beginningOf(deal)]),
  );
  yield;
  // So does a reversal, which begins no other. It leaves the only position of its symbol.
  const reversed = new Set(deals.filter(({ entry }) => entry === "INOUT").map(({ symbol }) => symbol));
  const older = positions.filter(
    (position) => !known.has(position.ticket) && !known.has(beginningOf(position)) && !reversed.has(position.symbol),
  );
  const start = Math.min(...[...events.slice(0, 1), ...older].map(({ time }) => time)) - barSeconds;
  const bars = [...candles]
    .flatMap(([symbol, list]) => list.filter(({ time }) => time > start).map((candle) => ({ symbol, candle })))
    .sort((a, b) => a.candle.time - b.candle.time);

  const openAtWeekends = new Set(bars.flatMap(({ symbol, candle }) => (weekdayOf(candle.time) === 6 ? symbol : [])));
  // At a weekend, the last candle is older than the last night.
  const now = Math.max(bars.at(-1)?.candle.time ?? 0, recorded.at(-1)?.time ?? 0);
  const { nights, charged } = yield* swapNights(events, positions, now, (symbol) => openAtWeekends.has(symbol));

  const books = new EquityBooks(spreads, charged);
  books.balance = opening;
  const latest = new Map<string, BrokerCandle>();
  const unvalued = new Set<string>();
  const spans: Span[] = [];
  let next = 0;
  let nextNight = 0;
  let nextRecord = 0;
  let began: Beginning | undefined;
  const points: EquityPoint[] = [];
  for (const [time, opened] of groupBy(bars, ({ candle }) => candle.time)) {
    const end = time + (finer.findLast((one) => time >= one.from)?.seconds ?? barSeconds);
    const moments: Moment[] = [];
    // What was open by then is worth what the last candle before left it at.
    const left = began === undefined && time >= from ? new Map(latest) : undefined;
    for (const { symbol, candle } of opened) latest.set(symbol, candle);
    // What was done before the candle was open through all of it.
    for (const until of [time, end]) {
      while (next < events.length && events[next].time < until) {
        const event = events[next++];
        const paid = books.apply(event);
        const when = { time: event.time, since: until === end ? books.seen : 0 };
        if (paid !== 0) moments.push({ ...when, paid });
        // Between two candles nobody knows what open positions are worth.
        else if (time >= from && (until === end || books.isFlat)) {
          moments.push({ ...when, ...worthAfter(event, books, latest, valuePerPoint) });
        }
        if (next % DEALS_A_STEP === 0) yield;
      }
      for (const position of older) if (position.time < until) books.hold(position);
      if (until === time) {
        while (nextNight < nights.length && nights[nextNight].time <= time) books.charge(nights[nextNight++]);
        books.nextCandle();
        if (left) {
          began = beginning(books, left, latest, valuePerPoint);
          // It holds what was paid until then, as at a weekend.
          moments.length = 0;
        }
      }
    }
    if (time < from) continue;

    const values = [...books.holdings].flatMap(([symbol, holdings]) => {
      const [candle, perPoint] = [latest.get(symbol), valuePerPoint.get(symbol)];
      if (candle && perPoint) return valueOver(candle, holdings, perPoint);
      if (holdings[holdings.length - 1].lots > 0) unvalued.add(symbol);
      return [];
    });
    const capital = books.balance + books.credit;
    const floating = sum(values, ({ close }) => close);
    const equities = values.map(({ equity }) => equity);
    const lowest = [capital + lowestTogether([...equities, untilWithdrawn(moments)]).value];
    const deepest = [lowestTogether(values.map((one) => one.floating)).value];
    for (const moment of moments) if (!isPayment(moment)) lowest.push(moment.most);

    // The deepest fall has its place before the trade that ended it.
    const fell = lowestTogether(equities);
    const after = moments.findIndex(({ since }) => since >= fell.until);
    const rest = after < 0 ? [] : moments.splice(after);
    const paidLater = sum(rest, (one) => (isPayment(one) ? one.paid : 0));
    moments.push({ time: rest[0]?.time ?? end, since: fell.until, most: capital + fell.value - paidLater }, ...rest);

    // A record of the very second of a payment may be from right before it: as a moment after it, that would be a fall.
    const paidAt = new Set(moments.filter(isPayment).map((one) => one.time));
    for (; nextRecord < recorded.length && recorded[nextRecord].time < end; nextRecord++) {
      const { time: moment, equity, floating } = recorded[nextRecord];
      // Before its first deal the account was empty.
      if (moment < Math.max(time, events[0]?.time ?? 0)) continue;
      if (!paidAt.has(moment)) moments.push({ time: moment, since: 0, most: equity });
      lowest.push(equity);
      deepest.push(floating);
    }
    spans.push({
      time: finer.length > 0 ? Math.floor(time / barSeconds) * barSeconds : time,
      moments: moments.sort((a, b) => a.time - b.time),
      floating: round(Math.min(...deepest)),
    });
    points.push({
      time: end,
      balance: round(books.balance),
      equity: round(capital + floating),
      equity_low: round(Math.min(...lowest)),
      floating: round(floating),
      open_lots: exact(sum(values, ({ lots }) => lots)),
    });
  }
  // Without a single candle there is no curve, which must not read as an account that never had a drawdown.
  if (points.length === 0) for (const symbol of tradedSymbols(deals, positions)) unvalued.add(symbol);
  return { points: curveOf(points, barSeconds), ...statsOf(points, spans, began), unvalued_symbols: [...unvalued] };
}

/** One point for each of the curve's own candles, whatever it was valued by. */
function curveOf(points: readonly EquityPoint[], barSeconds: number): EquityPoint[] {
  return [...groupBy(points, ({ time }) => Math.ceil(time / barSeconds)).values()].map((ofOne) => ({
    ...ofOne[ofOne.length - 1],
    equity_low: Math.min(...ofOne.map(({ equity_low }) => equity_low)),
  }));
}

/** A candle's moments in their order, and its deepest floating loss. */
interface Span {
  /** When the curve's own candle opened. */
  time: number;
  moments: readonly Moment[];
  floating: number;
}

interface When {
  time: number;
  /** How many deals the candle had seen by then. */
  since: number;
}

interface Payment extends When {
  /** Below 0 for a withdrawal. */
  paid: number;
}

/** The account was worth no more than `most` then; right after a trade it is known what it was worth at `least`. */
interface Worth extends When {
  most: number;
  least?: number;
  lots?: number;
}

type Moment = Payment | Worth;

const isPayment = (moment: Moment): moment is Payment => "paid" in moment;

/**
 * A buy is done at the ask, where what is short closes, and a sell at the bid, where what is long does. The other side was
 * worth no more than at that price. How much less, only the candle's range tells, as for all other symbols.
 */
function worthAfter(
  trade: Deal,
  books: EquityBooks,
  latest: ReadonlyMap<string, BrokerCandle>,
  valuePerPoint: ReadonlyMap<string, number>,
): { least: number; most: number; lots: number } {
  const capital = books.balance + books.credit;
  const worth = { least: capital, most: capital, lots: 0 };
  for (const [symbol, all] of books.holdings) {
    const [candle, perPoint] = [latest.get(symbol), valuePerPoint.get(symbol)];
    if (!candle || !perPoint) continue;
    const open = all[all.length - 1];
    const value = (bid: number) => floatingAt(open, bid, perPoint);
    const range = [value(candle.low), value(candle.high)];
    const told = symbol === trade.symbol ? [value(books.bidOf(trade))] : range;
    const closes = trade.type === (open.net > 0 ? "SELL" : "BUY");
    worth.least += Math.min(...(closes ? told : range));
    worth.most += Math.max(...told);
    worth.lots += open.lots;
  }
  return worth;
}

/** What the account was worth when the curve began, and the lots that were open then. */
interface Beginning {
  worth: number;
  lots: number;
}

/** `left`: the candles before the first one. A symbol that has none there counts at the opening of its first. */
function beginning(
  { balance, credit, holdings }: EquityBooks,
  left: ReadonlyMap<string, BrokerCandle>,
  latest: ReadonlyMap<string, BrokerCandle>,
  valuePerPoint: ReadonlyMap<string, number>,
): Beginning {
  const began = { worth: balance + credit, lots: 0 };
  for (const [symbol, all] of holdings) {
    const price = left.get(symbol)?.close ?? latest.get(symbol)?.open;
    const perPoint = valuePerPoint.get(symbol);
    if (price === undefined || !perPoint) continue;
    const open = all[all.length - 1];
    began.worth += floatingAt(open, price, perPoint);
    began.lots += open.lots;
  }
  return began;
}

/** A carried balance was there from the start, whenever the broker booked it. */
function withCarriedFirst(deals: readonly Deal[]): Deal[] {
  const first = deals.reduce((time, deal) => Math.min(time, deal.time), Number.POSITIVE_INFINITY);
  const carried = deals.filter(isCarried).map((deal) => ({ ...deal, time: first }));
  return [...carried, ...inTimeOrder(deals.filter((deal) => !isCarried(deal)))];
}

/**
 * A symbol's legs are valued together: the two sides of a hedge never have their worst price at the same moment. Where
 * trades changed them within the candle, nobody knows which of them met its high and its low: the mildest outcome of
 * these is certain, and so is what each trade left at its own price.
 */
function valueOver({ open, low, high, close }: BrokerCandle, holdings: readonly Holding[], perPoint: number) {
  const last = holdings[holdings.length - 1];
  const floating = (one: Holding, price: number) => floatingAt(one, price, perPoint);
  const equity = (one: Holding, price: number) => one.realized - last.realized + floating(one, price);
  const worst = (value: typeof floating): Worst[] => {
    const certain = Math.min(...[low, high].map((price) => Math.max(...holdings.map((one) => value(one, price)))));
    return holdings.map((one) => {
      const known = [value(one, one.price ?? open), ...(one === last ? [value(last, close)] : [])];
      return { since: one.since, value: Math.min(certain, ...known) };
    });
  };
  return { close: floating(last, close), equity: worst(equity), floating: worst(floating), lots: last.lots };
}

/** What was withdrawn in the candle was there until then. */
function untilWithdrawn(moments: readonly Moment[]): Worst[] {
  const out = moments.filter(isPayment).filter(({ paid }) => paid < 0);
  const left = [{ since: 0, value: -sum(out, ({ paid }) => paid) }];
  for (const { since, paid } of out) left.push({ since, value: left[left.length - 1].value + paid });
  return left;
}

/** The worst value of a symbol from one of its trades to the next. */
interface Worst {
  since: number;
  value: number;
}

/**
 * All symbols may meet their worst price at once, but only with what was held at the same time: before a gain was taken,
 * a later loss of another symbol was not there yet.
 */
function lowestTogether(symbols: readonly (readonly Worst[])[]): { value: number; until: number } {
  let now = sum(symbols, ([first]) => first.value);
  const lowest = { value: now, until: Number.POSITIVE_INFINITY };
  const changes = symbols.flatMap((all) =>
    all.slice(1).map(({ since, value }, i) => ({ since, change: value - all[i].value })),
  );
  for (const { since, change } of changes.sort((a, b) => a.since - b.since)) {
    now += change;
    if (now < lowest.value) Object.assign(lowest, { value: now, until: Number.POSITIVE_INFINITY });
    else if (lowest.until === Number.POSITIVE_INFINITY) lowest.until = since;
  }
  return lowest;
}

function statsOf(
  points: readonly EquityPoint[],
  spans: readonly Span[],
  began?: Beginning,
): { stats: EquityStats } & SinceEstimate {
  const stats: EquityStats = {
    max_drawdown: 0,
    max_drawdown_pct: null,
    max_drawdown_time: null,
    peak_before_drawdown: null,
    paid_since_peak: 0,
    min_equity: null,
    min_equity_time: null,
    worst_floating: 0,
    worst_floating_time: null,
    max_open_lots: exact(began?.lots ?? 0),
  };
  let peak = round(began?.worth ?? 0);
  /** What it was worth when that was last known. */
  let worth = peak;
  let paidSincePeak = 0;
  const since = new SincePeak(peak);
  points.forEach(({ equity, equity_low, open_lots }, i) => {
    const { time, moments, floating } = spans[i];
    // The peak moves with what is paid in or out: a withdrawal is no drawdown, a deposit no recovery.
    const pay = (amount: number) => {
      // Right at its peak, the account is worth another one from then on.
      if (exact(peak - worth) > 0) paidSincePeak += amount;
      peak = exact(peak + amount);
      since.paid(worth, worth + amount);
      worth += amount;
    };
    const fall = (to: number) => {
      worth = Math.min(to, peak);
      const drawdown = round(peak - to);
      const pct = since.lostPct(to);
      if (drawdown <= stats.max_drawdown) return;
      stats.max_drawdown = drawdown;
      stats.max_drawdown_pct = pct;
      stats.max_drawdown_time = time;
      stats.peak_before_drawdown = round(peak - paidSincePeak);
      stats.paid_since_peak = round(paidSincePeak);
    };
    const rise = (to: number) => {
      if (to < peak) return;
      peak = to;
      worth = to;
      paidSincePeak = 0;
      since.peak(peak);
    };
    // A robot wins and loses within one candle.
    for (const moment of moments) {
      if (isPayment(moment)) {
        pay(moment.paid);
        continue;
      }
      const { most, least, lots = 0 } = moment;
      stats.max_open_lots = Math.max(stats.max_open_lots, exact(lots));
      fall(most);
      if (least !== undefined) rise(round(least));
    }
    if (stats.min_equity === null || equity_low < stats.min_equity) {
      stats.min_equity = equity_low;
      stats.min_equity_time = time;
    }
    if (floating < stats.worst_floating) {
      stats.worst_floating = floating;
      stats.worst_floating_time = time;
    }
    stats.max_open_lots = Math.max(stats.max_open_lots, open_lots);
    worth = equity;
    rise(equity);
  });
  return {
    stats,
    fallenTo: (equity) => ({ drawdown: Math.max(0, round(peak - equity)), drawdown_pct: since.pctAt(equity) }),
  };
}

/** About `max` evenly spread points; the last one and those that `keep` accepts are among them. */
export function thin<T>(points: readonly T[], max: number, keep: (point: T) => boolean): T[] {
  const step = Math.ceil(points.length / max);
  return points.filter((point, i) => i % step === 0 || i === points.length - 1 || keep(point));
}
