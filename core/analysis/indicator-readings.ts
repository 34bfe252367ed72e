/*
 * Turns indicator lines into a short reading of the last bar: rounded values, the values one bar
 * earlier, and a word for the zone, the stacking or the crossing. The readers take the last two
 * entries of lines from `indicators.ts` and pass them unrounded to small classifiers. A line still
 * in its warm-up ends in NaN, which is answered as null or left out.
 */
import type { Prices } from "../studies/bars.ts";
import { ema, last, rsi, sma, stochastic } from "./indicators.ts";
import { roundOrNull } from "./round.ts";

/* What the common indicators say of the last closed candle, with the one before it so that a crossing can be seen. */

const previous = (values: readonly number[]): number => values.at(-2) ?? Number.NaN;

export function readAverages(
  closes: readonly number[],
  type: "sma" | "ema",
  periods: readonly number[],
  digits: number,
) {
  const averages = periods.map((period) => ({ period, line: { sma, ema }[type](closes, period) }));
  // The stacking needs the shortest period first, while `values` keeps the order asked. Sorting a
  // copy serves both.
  const shortestFirst = averages.toSorted((a, b) => a.period - b.period).map(({ line }) => last(line));
  return {
    type,
    stacking: stackingOf(shortestFirst.filter(Number.isFinite)),
    values: averages.map(({ period, line }) => ({
      period,
      value: roundOrNull(last(line), digits),
      previous: roundOrNull(previous(line), digits),
      price_is: sideOf(last(closes), last(line)),
    })),
  };
}

export function readRsi(closes: readonly number[], period: number) {
  const line = rsi(closes, period);
  return {
    period,
    value: roundOrNull(last(line)),
    previous: roundOrNull(previous(line)),
    zone: zoneOf(last(line), 30, 70),
  };
}

/** `settings`: the %K period, the %D period and the slowing. */
export function readStochastic(candles: readonly Prices[], settings: readonly number[]) {
  const { k, d } = stochastic(candles, settings[0], settings[1], settings[2]);
  return {
    settings,
    k: roundOrNull(last(k)),
    d: roundOrNull(last(d)),
    previous_k: roundOrNull(previous(k)),
    previous_d: roundOrNull(previous(d)),
    zone: zoneOf(last(k), 20, 80),
    cross: crossOf(previous(k) - previous(d), last(k) - last(d)),
  };
}

function sideOf(price: number, average: number) {
  // Without this check NaN would fail the comparison and read as "below". A price equal to the
  // average counts as above.
  if (Number.isNaN(average)) return null;
  return price >= average ? "above" : "below";
}

function stackingOf(shortestFirst: readonly number[]) {
  if (shortestFirst.length < 2) return "n/a";
  const gaps = shortestFirst.slice(1).map((longer, i) => shortestFirst[i] - longer);
  // Gaps of 0 pass both tests, so averages that are all equal are called bullish, as this one
  // comes first.
  if (gaps.every((gap) => gap >= 0)) return "bullish (shorter averages above longer ones)";
  return gaps.every((gap) => gap <= 0) ? "bearish (shorter averages below longer ones)" : "mixed";
}

function zoneOf(value: number, low: number, high: number) {
  // NaN would otherwise fall through to "neutral". Both limits belong to their zones.
  if (Number.isNaN(value)) return null;
  if (value >= high) return "overbought";
  return value <= low ? "oversold" : "neutral";
}

/** Of how far %K lay above %D, and lies now. */
function crossOf(before: number, now: number) {
  if (Number.isNaN(before)) return null;
  // A bar on which the lines touched counts as the side before, so leaving a touch is a crossing
  // while arriving at one is not.
  if (before <= 0 && now > 0) return "%K crossed above %D";
  return before >= 0 && now < 0 ? "%K crossed below %D" : "no cross on the last bar";
}
