import { ema2, rsiOf, sma2, stdev, wilder } from "../studies/averages.ts";
import { Bars, type Prices, type Series, trueRange } from "../studies/bars.ts";
import { stochasticOf } from "../studies/basic/stoch.ts";
import { movements } from "../studies/classic-trend/adx.ts";

/*
 * Indicators as plain lists with an entry for every candle or value, oldest first. Where there is none yet stands NaN:
 * every comparison with it is false, so nothing crosses during the warm-up.
 */

/** The candles after which an exponential average no longer shows where it began. */
export const emaBars = (period: number): number => Math.min(1000, Math.ceil(3.5 * period));

export const EMA200_BARS = emaBars(200);

const series = (values: readonly number[]): Series => Float64Array.from(values);

export const sma = (values: readonly number[], period: number): number[] => [...sma2(series(values), period)];

export const ema = (values: readonly number[], period: number): number[] => [...ema2(series(values), period)];

/** Wilder's: 50 while nothing has moved. */
export const rsi = (values: readonly number[], period = 14): number[] => [...rsiOf(series(values), period)];

/** Wilder's, with the first candle's own range as its true range. */
export const atr = (candles: readonly Prices[], period = 14): number[] => [
  ...wilder(trueRange(new Bars(candles)), period),
];

/** A market that has not moved has no direction: all three are 0. */
export function adx(candles: readonly Prices[], period = 14): { adx: number[]; plusDi: number[]; minusDi: number[] } {
  if (candles.length < 2 * period + 1) {
    const none = () => candles.map(() => Number.NaN);
    return { adx: none(), plusDi: none(), minusDi: none() };
  }
  const { range, rise, fall } = movements(new Bars(candles));
  const ranges = wilder(range, period);
  const share = (moved: Series) => moved.map((way, i) => (ranges[i] === 0 ? 0 : (100 * way) / ranges[i]));
  const plusDi = share(wilder(rise, period));
  const minusDi = share(wilder(fall, period));
  const dx = plusDi.map((plus, i) => {
    const both = plus + minusDi[i];
    return both === 0 ? 0 : (100 * Math.abs(plus - minusDi[i])) / both;
  });
  return { adx: [...wilder(dx, period)], plusDi: [...plusDi], minusDi: [...minusDi] };
}

export function bollinger(
  values: readonly number[],
  period = 20,
  mult = 2,
): { upper: number[]; middle: number[]; lower: number[]; widthPct: number[] } {
  const middle = sma(values, period);
  const reach = stdev(series(values), period).map((deviation) => mult * deviation);
  return {
    upper: middle.map((centre, i) => centre + reach[i]),
    middle,
    lower: middle.map((centre, i) => centre - reach[i]),
    widthPct: middle.map((centre, i) => (centre === 0 ? Number.NaN : ((2 * reach[i]) / centre) * 100)),
  };
}

export function stochastic(
  candles: readonly Prices[],
  kPeriod = 14,
  dPeriod = 3,
  slowing = 3,
): { k: number[]; d: number[] } {
  const { k, d } = stochasticOf(new Bars(candles), kPeriod, slowing, dPeriod);
  return { k: [...k], d: [...d] };
}

/** Pearson's coefficient of the first pairs that both lists have; NaN where one of them never changes. */
export function correlation(a: readonly number[], b: readonly number[]): number {
  const n = Math.min(a.length, b.length);
  const distances = (values: readonly number[]) => {
    const first = values.slice(0, n);
    // `sma` gives a flat list exactly its own value. With a plain average, rounding would pass for a change.
    const mean = sma(first, n)[n - 1];
    return first.map((value) => value - mean);
  };
  const [x, y] = [distances(a), distances(b)];
  const product = (p: number[], q: number[]) => p.reduce((sum, value, i) => sum + value * q[i], 0);
  const spread = Math.sqrt(product(x, x) * product(y, y));
  return spread === 0 ? Number.NaN : product(x, y) / spread;
}

/** The share of the sample that is not above the value. */
export function percentileRank(sample: readonly number[], value: number): number {
  const known = sample.filter(Number.isFinite);
  if (!Number.isFinite(value) || known.length === 0) return Number.NaN;
  return known.filter((one) => one <= value).length / known.length;
}

/** The average change per candle over the `lookback` candles before i, in average true ranges. */
export function slopeInAtr(
  values: readonly number[],
  atrValues: readonly number[],
  i: number,
  lookback: number,
): number {
  const slope = (values[i] - values[i - lookback]) / lookback / atrValues[i];
  return Number.isFinite(slope) ? slope : Number.NaN;
}

export const last = (values: readonly number[]): number => values.at(-1) ?? Number.NaN;

/** The highest high of the candles `from` to `to`, as far as there are such candles. */
export function highest(candles: readonly Pick<Prices, "high">[], from: number, to: number): number {
  let most = Number.NEGATIVE_INFINITY;
  for (let i = Math.max(0, from); i <= to && i < candles.length; i++) most = Math.max(most, candles[i].high);
  return most;
}

/** The lowest low of the candles `from` to `to`, as far as there are such candles. */
export function lowest(candles: readonly Pick<Prices, "low">[], from: number, to: number): number {
  let least = Number.POSITIVE_INFINITY;
  for (let i = Math.max(0, from); i <= to && i < candles.length; i++) least = Math.min(least, candles[i].low);
  return least;
}
