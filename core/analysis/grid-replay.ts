import type { BrokerCandle, Side } from "../bridge/records.ts";
import { round } from "./round.ts";

const HOUR = 3600;
const DAY = 24 * HOUR;
export const YEAR = 365.25 * DAY;

/** Differences up to this are rounding: less than any tick, and less than any amount worth telling. */
const PRICE_NOISE = 1e-9;
const MONEY_NOISE = 1e-5;

/** Distances are in price, money is in the account's currency. */
export interface GridReplaySpec {
  side: Side;
  upper: number;
  lower: number;
  step: number;
  /** Lots of every level. */
  volume: number;
  /** From a level to its close. */
  take: number;
  spread: number;
  /** What a move of 1.0 makes on one lot. */
  moneyPerPrice: number;
  capital: number;
  swapPerLotNight: number;
}

/** Every time is that of the candle in which the thing happened. */
export interface GridReplayRun {
  cycles: number;
  /** When the equity first came to 0. The replay goes on, to show how much money the grid would have needed. */
  capital_gone_time: number | null;
  realized: number;
  /** None once the capital is gone: no account earns on from there. */
  realized_per_year: number | null;
  worst_floating: number;
  worst_floating_time: number | null;
  max_open: number;
  max_open_time: number | null;
  lowest_equity: number;
  lowest_equity_time: number | null;
  hold_hours: Record<"median" | "p95" | "longest", number | null>;
  open_at_end: number;
  floating_at_end: number;
  oldest_open_hours: number | null;
  gap_fills: number;
  gap_closes: number;
  swap_estimate: number;
  nights_held: number;
}

interface Extreme {
  value: number;
  time: number | null;
}

const midnights = (from: number, to: number): number => Math.floor(to / DAY) - Math.floor(from / DAY);

/** The holding times at these shares of all `total`, from how often each length in seconds came. */
function holdHours(counts: ReadonlyMap<number, number>, total: number): GridReplayRun["hold_hours"] {
  const lengths = Float64Array.from(counts.keys()).sort();
  const at = (share: number) => {
    let toPass = Math.min(Math.floor(share * total), total - 1);
    for (const seconds of lengths) {
      toPass -= counts.get(seconds) ?? 0;
      if (toPass < 0) return seconds / HOUR;
    }
    return null;
  };
  return { median: at(0.5), p95: at(0.95), longest: at(1) };
}

/**
 * A grid of limit orders without a stop, led through candles in time order. A SELL grid is a BUY grid in a mirror: all
 * prices in here are multiplied by `#sign`. A move costs as much as the levels it passes, however many there are.
 */
export class GridReplay {
  readonly #spec: GridReplaySpec;
  readonly #sign: 1 | -1;
  readonly #lowFirst: boolean;
  /** Candles are bids: a BUY pays the spread on its way in, a SELL on its way out. */
  readonly #entryCost: number;
  readonly #exitCost: number;
  /** What a move of 1.0 makes on one position. */
  readonly #perPrice: number;

  /** From the lowest up, each with the entry price of its position (NaN without one) and its time. */
  readonly #levels: Float64Array;
  readonly #entries: Float64Array;
  readonly #entryTimes: Float64Array;
  /** The levels before this one lie below the price, and fill when it comes down to them. */
  #reached = 0;
  /** No level before this one holds a position. */
  #firstHeld = 0;

  readonly #start: number;
  #time: number;
  #price: number;
  #open = 0;
  #entrySum = 0;
  #realized = 0;
  #cycles = 0;
  #gapFills = 0;
  #gapCloses = 0;
  #nights = 0;
  /** Counted by length: a fine grid has millions of cycles, and few different lengths. */
  readonly #holds = new Map<number, number>();
  readonly #worstFloating: Extreme = { value: 0, time: null };
  readonly #mostOpen: Extreme = { value: 0, time: null };
  readonly #lowestEquity: Extreme;
  #capitalGone: number | null = null;

  /** Begins at the open of `first`, without a position. */
  constructor(spec: GridReplaySpec, levels: readonly number[], lowFirst: boolean, first: BrokerCandle) {
    const buys = spec.side === "BUY";
    this.#spec = spec;
    this.#sign = buys ? 1 : -1;
    this.#lowFirst = lowFirst;
    this.#entryCost = buys ? spec.spread : 0;
    this.#exitCost = buys ? 0 : spec.spread;
    this.#perPrice = spec.moneyPerPrice * spec.volume;
    this.#levels = Float64Array.from(levels, (level) => this.#sign * level).sort();
    this.#entries = new Float64Array(levels.length).fill(Number.NaN);
    this.#entryTimes = new Float64Array(levels.length);
    this.#lowestEquity = { value: spec.capital, time: null };
    this.#start = this.#time = first.time;
    this.#price = this.#sign * first.open;
    this.#rise(false);
  }

  get cycles(): number {
    return this.#cycles;
  }

  add({ time, open, high, low, close }: BrokerCandle): void {
    this.#time = time;
    this.#moveTo(open, true);
    this.#moveTo(this.#lowFirst ? low : high, false);
    this.#moveTo(this.#lowFirst ? high : low, false);
    this.#moveTo(close, false);
  }

  result(): GridReplayRun {
    const since = this.#entryTimes.filter((_, i) => !Number.isNaN(this.#entries[i]));
    const nights = since.reduce((sum, time) => sum + midnights(time, this.#time), this.#nights);
    const years = Math.max(this.#time - this.#start, DAY) / YEAR;
    return {
      cycles: this.#cycles,
      capital_gone_time: this.#capitalGone,
      realized: round(this.#realized),
      realized_per_year: this.#capitalGone === null ? round(this.#realized / years) : null,
      worst_floating: round(this.#worstFloating.value),
      worst_floating_time: this.#worstFloating.time,
      max_open: this.#mostOpen.value,
      max_open_time: this.#mostOpen.time,
      lowest_equity: round(this.#lowestEquity.value),
      lowest_equity_time: this.#lowestEquity.time,
      hold_hours: holdHours(this.#holds, this.#cycles),
      open_at_end: this.#open,
      floating_at_end: round(this.#floating()),
      oldest_open_hours: since.length > 0 ? (this.#time - Math.min(...since)) / HOUR : null,
      gap_fills: this.#gapFills,
      gap_closes: this.#gapCloses,
      swap_estimate: round(nights * this.#spec.swapPerLotNight * this.#spec.volume),
      nights_held: nights,
    };
  }

  /** Across a gap no price is traded on the way: orders are carried out where it ends. */
  #moveTo(bid: number, gap: boolean): void {
    const before = this.#price;
    this.#price = this.#sign * bid;
    if (this.#price < before) this.#fall(gap);
    else if (this.#price > before) this.#rise(gap);

    const floating = this.#floating();
    this.#noteLow(this.#worstFloating, floating);
    this.#noteLow(this.#lowestEquity, this.#spec.capital + this.#realized + floating);
    if (this.#lowestEquity.value <= 0) this.#capitalGone ??= this.#time;
    if (this.#open > this.#mostOpen.value) Object.assign(this.#mostOpen, { value: this.#open, time: this.#time });
  }

  #fall(gap: boolean): void {
    const price = this.#price + this.#entryCost;
    while (this.#reached > 0 && price <= this.#levels[this.#reached - 1] + PRICE_NOISE) {
      const i = --this.#reached;
      if (!Number.isNaN(this.#entries[i])) continue;
      const better = gap && price < this.#levels[i] - PRICE_NOISE;
      if (better) this.#gapFills++;
      this.#entries[i] = better ? price : this.#levels[i];
      this.#entryTimes[i] = this.#time;
      this.#entrySum += this.#entries[i];
      this.#open++;
      this.#firstHeld = Math.min(this.#firstHeld, i);
    }
  }

  #rise(gap: boolean): void {
    const levels = this.#levels;
    while (this.#reached < levels.length && this.#price + this.#entryCost > levels[this.#reached] + PRICE_NOISE) {
      this.#reached++;
    }
    const price = this.#price - this.#exitCost;
    for (; this.#firstHeld < levels.length; this.#firstHeld++) {
      const i = this.#firstHeld;
      const target = levels[i] + this.#spec.take;
      if (price < target - PRICE_NOISE) break;
      if (Number.isNaN(this.#entries[i])) continue;
      const better = gap && price > target + PRICE_NOISE;
      if (better) this.#gapCloses++;
      this.#close(i, better ? price : target);
    }
  }

  #close(i: number, price: number): void {
    const held = this.#time - this.#entryTimes[i];
    this.#holds.set(held, (this.#holds.get(held) ?? 0) + 1);
    this.#nights += midnights(this.#entryTimes[i], this.#time);
    this.#realized += (price - this.#entries[i]) * this.#perPrice;
    this.#cycles++;
    this.#open--;
    this.#entrySum = this.#open === 0 ? 0 : this.#entrySum - this.#entries[i];
    this.#entries[i] = Number.NaN;
  }

  #floating(): number {
    return (this.#open * (this.#price - this.#exitCost) - this.#entrySum) * this.#perPrice;
  }

  #noteLow(lowest: Extreme, value: number): void {
    if (value >= lowest.value - MONEY_NOISE) return;
    lowest.value = value;
    lowest.time = this.#time;
  }
}
