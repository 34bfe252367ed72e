import type { Candle } from "../../../../core/studies/records.ts";
import { formatNumber } from "../../format.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { multiplesOf, niceStep } from "./ticks.ts";

const TICK_EVERY_PX = 56;
const TICK_LEAST_GAP_PX = 18;
/** Gives a flat series one price unit above and below, with the usual padding. */
const FLAT_RANGE = 1 / 0.06;
/** No zoom goes past this: a log scale would reach infinity within a few turns of the wheel. */
const HIGHEST_PRICE = 1e12;

export interface PriceRange {
  lo: number;
  hi: number;
}

export interface ScaleMode {
  mode: "normal" | "percent" | "log";
  invert: boolean;
}

/** All that a price scale is made from. */
interface ScaleSpec extends PriceRange {
  plotH: number;
  digits: number;
  tickSize?: number;
  log: boolean;
  invert: boolean;
  /** The price that reads 0 % on a percent scale. */
  base: number | null;
}

export interface PriceScale extends ScaleSpec {
  ticks: number[];
  y: (price: number) => number;
  priceOfY: (y: number) => number;
  /** Only on a percent scale. */
  percentLabel?: (price: number) => string;
  /** The range in which every price lies `dy` pixels lower. */
  shifted: (dy: number) => PriceRange;
  /** That range, `factor` times as wide about its middle. */
  zoomed: (range: PriceRange, factor: number) => PriceRange;
}

/** The least and greatest price of the candles from `first` to `last`; null when there are none. */
export function extremesOf(
  candles: readonly Candle[],
  first: number,
  last: number,
  closesOnly = false,
): PriceRange | null {
  let [lo, hi] = [Infinity, -Infinity];
  for (let i = first; i <= last; i++) {
    const candle = candles[i];
    lo = Math.min(lo, closesOnly ? candle.close : candle.low);
    hi = Math.max(hi, closesOnly ? candle.close : candle.high);
  }
  return lo <= hi ? { lo, hi } : null;
}

/** Room above and below, in per cent of the range as it is seen: on a log scale that is a ratio. */
export function padded({ lo, hi }: PriceRange, padTop: number, padBottom: number, log: boolean): PriceRange {
  if (log && lo > 0 && hi > lo) {
    return { lo: lo * (lo / hi) ** (padBottom / 100), hi: hi * (hi / lo) ** (padTop / 100) };
  }
  const range = hi - lo || FLAT_RANGE;
  return { lo: lo - (range * padBottom) / 100, hi: hi + (range * padTop) / 100 };
}

function ticksOf({ lo, hi, plotH, digits, base }: ScaleSpec): number[] {
  const parts = Math.max(3, Math.round(plotH / TICK_EVERY_PX));
  if (base === null) return multiplesOf(Math.max(10 ** -digits, niceStep(hi - lo, parts)), lo, hi);
  const [from, to] = [(lo / base - 1) * 100, (hi / base - 1) * 100];
  return multiplesOf(niceStep(to - from, parts), from, to).map((percent) => base * (1 + percent / 100));
}

/** Even steps crowd at the high end of a log scale. */
function spreadOut(ticks: number[], y: (price: number) => number): number[] {
  let kept = Infinity;
  return ticks.filter((tick) => {
    if (Math.abs(y(tick) - kept) < TICK_LEAST_GAP_PX) return false;
    kept = y(tick);
    return true;
  });
}

export function priceScale(wanted: ScaleSpec): PriceScale {
  const { plotH, digits, log, invert, base } = wanted;
  const point = 10 ** -digits;
  const lo = log ? Math.max(wanted.lo, point) : wanted.lo;
  const hi = wanted.hi > lo ? wanted.hi : lo + 1;
  const spec = { ...wanted, lo, hi };

  // `flat` turns prices into values that grow evenly with the height.
  const flat = log ? (price: number) => Math.log(Math.max(price, 1e-9)) : (price: number) => price;
  const unflat = log ? Math.exp : (value: number) => value;
  const atTop = flat(invert ? lo : hi);
  const perPixel = (flat(invert ? hi : lo) - atTop) / plotH;
  // Called for every point of a frame, so the usual scale doesn't go through `flat`.
  const y = log
    ? (price: number) => PLOT_TOP + (flat(price) - atTop) / perPixel
    : (price: number) => PLOT_TOP + (price - atTop) / perPixel;

  return {
    ...spec,
    ticks: spreadOut(ticksOf(spec), y),
    y,
    priceOfY: (at) => unflat(atTop + (at - PLOT_TOP) * perPixel),
    percentLabel:
      base === null
        ? undefined
        : (price) => `${price >= base ? "+" : "−"}${formatNumber(Math.abs(price / base - 1) * 100, 2)}%`,
    shifted: (dy) => ({ lo: unflat(flat(lo) - dy * perPixel), hi: unflat(flat(hi) - dy * perPixel) }),
    zoomed(range, factor) {
      const middle = (flat(range.lo) + flat(range.hi)) / 2;
      const least = flat(unflat(middle) + 5 * point) - middle;
      const half = Math.max(least, (flat(range.hi) - middle) * factor);
      if (unflat(middle + half) > HIGHEST_PRICE) return { lo: range.lo, hi: range.hi };
      return { lo: unflat(middle - half), hi: unflat(middle + half) };
    },
  };
}
