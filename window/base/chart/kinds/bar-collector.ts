import type { Candle } from "../../../../core/studies/records.ts";
import { secondsOfTime, timeOfSeconds } from "../candle-time.ts";
import type { PriceBar, PriceChartOptions } from "./price-bar.ts";

/** However small the box: of the bars that closed candles make, only this many of the newest are kept. */
export const MAX_PRICE_BARS = 20_000;

/** Of the bars that one move of the price makes, only this many of the newest are made at all. */
export const MAX_BARS_A_MOVE = 10_000;

/** Prices this close are equal when a box is decided. */
export const TOLERANCE = 1e-9;

/** The most that any kind looks back. */
const LOOK_BACK = 10;

/** How one kind makes its bars. All that it has to remember stands in the collector. */
export interface BarRule {
  take(collector: BarCollector, candle: Candle, options: Required<PriceChartOptions>): void;
  /** For kinds that can make many bars of one candle: how many this one makes at the least. */
  leastBars?(candle: Candle, before: Candle, box: number): number;
}

export class BarCollector {
  bars: PriceBar[] = [];
  /** The first candle's close. */
  readonly start: number;
  #lastTime = Number.NEGATIVE_INFINITY;
  #volume = 0;

  constructor(start: number) {
    this.start = start;
  }

  /** The only bar that may still change. */
  get last(): PriceBar | undefined {
    return this.bars.at(-1);
  }

  addVolume(candle: Candle): void {
    this.#volume += candle.tick_volume;
  }

  /** Times always rise, also where one candle makes several bars. */
  push(candle: Candle, open: number, close: number, extra?: Partial<PriceBar>): PriceBar {
    this.#lastTime = Math.max(secondsOfTime(candle.time), this.#lastTime + 1);
    const bar = {
      time: timeOfSeconds(this.#lastTime),
      open,
      high: Math.max(open, close),
      low: Math.min(open, close),
      close,
      tick_volume: this.#volume,
      ...extra,
    };
    this.#volume = 0;
    this.bars.push(bar);
    return bar;
  }

  /** A collector that goes on from the newest bars and leaves this one as it is. */
  fork(): BarCollector {
    const fork = new BarCollector(this.start);
    fork.bars = this.bars.slice(-LOOK_BACK);
    fork.#lastTime = this.#lastTime;
    fork.#volume = this.#volume;
    fork.renewLast();
    return fork;
  }

  /** Puts a copy in the last bar's place, so that whoever was given the bar doesn't see it change. */
  renewLast(): void {
    const { last } = this;
    if (last) this.bars[this.bars.length - 1] = { ...last };
  }
}

/** Moves a bar's close, and its high or low with it. */
export function closeAt(bar: PriceBar, price: number): void {
  bar.close = price;
  bar.high = Math.max(bar.high, price);
  bar.low = Math.min(bar.low, price);
}

export const rises = (bar: PriceBar): boolean => bar.close > bar.open;
