import { mix, normal, uniform } from "./random.ts";

/**
 * One symbol's price for all times. A day's candle is drawn first and then split, again and again, down to a tenth of
 * a second, so that candles of every size agree with each other and any moment can be asked for without what precedes.
 */

/** Times are counted in ticks: tenths of a second since 1970. */
export const DAY_TICKS = 864_000;
const LEVELS = [864_000, 432_000, 216_000, 108_000, 36_000, 18_000, 9_000, 3_000, 600, 300, 150, 50, 10, 5, 1];
/** 2010-01-01, in days. */
export const FIRST_DAY = 14_610;

export interface Bar {
  open: number;
  high: number;
  low: number;
  close: number;
  ticks: number;
  /** The widest, in points, where a test has touched the price. */
  spread?: number;
}

interface PathShape {
  key: number;
  /** The price that the walk keeps coming back to. */
  anchor: number;
  /** Daily change, as a part of the price. */
  volatility: number;
  ticksPerDay: number;
  /** Quiet on Saturdays and Sundays. */
  weekends: boolean;
}

export class PricePath {
  readonly #shape: PathShape;
  readonly #days: Bar[] = [];
  #drift = 0;
  #seenTick = -1;
  #seenPrice = 0;

  constructor(shape: PathShape) {
    this.#shape = shape;
    this.#drift = normal(mix(shape.key, 7)) * shape.volatility * 3;
  }

  price(tick: number): number {
    if (tick !== this.#seenTick) {
      this.#seenPrice = this.range(tick, tick + 1).close;
      this.#seenTick = tick;
    }
    return this.#seenPrice;
  }

  /** The candle of any stretch of time, `to` not included. */
  range(from: number, to: number): Bar {
    const into: Bar = { open: Number.NaN, high: -Infinity, low: Infinity, close: 0, ticks: 0 };
    this.#visit(from, to, 1, (_tick, open, high, low, close, ticks) => {
      if (Number.isNaN(into.open)) into.open = open;
      if (high > into.high) into.high = high;
      if (low < into.low) into.low = low;
      into.close = close;
      into.ticks += ticks;
    });
    return into;
  }

  /** Every whole unit between two times; `unit` is one of the sizes in which days are split. */
  each(from: number, to: number, unit: number, take: TakeBar): void {
    this.#visit(from, to, unit, take, true);
  }

  /** The largest size of the split that divides all the given spans. */
  static unit(...spans: number[]): number {
    return LEVELS.find((size) => spans.every((span) => span % size === 0)) ?? 1;
  }

  #visit(from: number, to: number, unit: number, take: TakeBar, split = false): void {
    const last = Math.floor((to - 1) / DAY_TICKS);
    for (let day = Math.floor(from / DAY_TICKS); day <= last; day++) {
      const bar = this.#day(day);
      descend(0, day * DAY_TICKS, bar, mix(this.#shape.key, day), { from, to, unit, take, split });
    }
  }

  #day(day: number): Bar {
    const { key, anchor, volatility, ticksPerDay, weekends } = this.#shape;
    const index = Math.max(0, day - FIRST_DAY);
    while (this.#days.length <= index) {
      const at = this.#days.length;
      const weekday = (at + FIRST_DAY + 4) % 7;
      const quiet = !weekends && (weekday === 0 || weekday === 6);
      const dayKey = mix(key, at);
      // calm and nervous weeks follow each other
      const mood = 0.6 + 0.8 * uniform(mix(key, 100_000 + Math.floor(at / 9)));
      const size = volatility * mood * (quiet ? 0.35 : 1);
      const open = anchor * Math.exp(this.#drift);
      this.#drift = this.#drift * 0.994 + normal(dayKey) * size;
      const close = anchor * Math.exp(this.#drift);
      const high = Math.max(open, close) + Math.abs(normal(mix(dayKey, 3))) * size * open * 0.5;
      const low = Math.min(open, close) - Math.abs(normal(mix(dayKey, 4))) * size * open * 0.5;
      this.#days.push({ open, high, low, close, ticks: Math.round(ticksPerDay * mood) });
    }
    return this.#days[index];
  }
}

type TakeBar = (tick: number, open: number, high: number, low: number, close: number, ticks: number) => void;

interface Visit {
  from: number;
  to: number;
  unit: number;
  take: TakeBar;
  /** Hand out units of one size; otherwise the largest pieces that fit. */
  split: boolean;
}

function descend(level: number, start: number, bar: Bar, key: number, visit: Visit): void {
  piece(level, start, 1, bar.open, bar.high, bar.low, bar.close, bar.ticks, key, visit);
}

/** `count` neighbouring bars of one level, known only as a whole until they are split in two. */
function piece(
  level: number,
  start: number,
  count: number,
  open: number,
  high: number,
  low: number,
  close: number,
  ticks: number,
  key: number,
  visit: Visit,
): void {
  const end = start + count * LEVELS[level];
  if (end <= visit.from || start >= visit.to) return;
  // single ticks: most moments have none
  if (visit.unit === 1 && visit.split && ticks === 0) return;
  const inside = start >= visit.from && end <= visit.to;
  if (inside && (!visit.split || (count === 1 && LEVELS[level] === visit.unit))) {
    visit.take(start, open, high, low, close, ticks);
    return;
  }
  if (count === 1) {
    if (LEVELS[level] <= visit.unit) return;
    level += 1;
    count = LEVELS[level - 1] / LEVELS[level];
  }
  const left = count >> 1;
  const part = left / count;
  const span = high - low;
  const a = mix(key, 1);
  const b = mix(key, 2);
  // the middle lies on the way from open to close, give or take the room that the whole bar has
  const wander = ((a & 0xffff) + (a >>> 16) - 65535) / 65536;
  let middle = open + (close - open) * part + wander * span * 1.1 * Math.sqrt(part * (1 - part)) * 2;
  if (middle > high) middle = high - (middle - high) * 0.5;
  if (middle < low) middle = low + (low - middle) * 0.5;
  middle = Math.min(high, Math.max(low, middle));

  // one half reaches the whole bar's high, the other stays below it; the same for the low
  const leftTop = Math.max(open, middle);
  const rightTop = Math.max(middle, close);
  const leftFloor = Math.min(open, middle);
  const rightFloor = Math.min(middle, close);
  const reach = 0.09 + ((b & 0xff) / 255) * 0.47;
  const dip = 0.09 + (((b >>> 8) & 0xff) / 255) * 0.47;
  let leftHigh = high;
  let rightHigh = high;
  if (leftTop - rightTop + (((b >>> 16) & 0xff) / 255 - 0.5) * span * 0.5 > 0)
    rightHigh = rightTop + (high - rightTop) * reach;
  else leftHigh = leftTop + (high - leftTop) * reach;
  let leftLow = low;
  let rightLow = low;
  if (rightFloor - leftFloor + ((b >>> 24) / 255 - 0.5) * span * 0.5 > 0)
    rightLow = rightFloor - (rightFloor - low) * dip;
  else leftLow = leftFloor - (leftFloor - low) * dip;

  const share = Math.min(1, Math.max(0, part + wander * 0.25));
  const leftTicks = Math.floor(ticks * share + ((a ^ b) & 0xff) / 256);
  piece(level, start, left, open, leftHigh, leftLow, middle, leftTicks, a, visit);
  const next = start + left * LEVELS[level];
  piece(level, next, count - left, middle, rightHigh, rightLow, close, ticks - leftTicks, b, visit);
}
