/*
 * Computes moving series over arrays that can hold anything, and answers with one value or null
 * for each place. Gaps are treated in three ways: `sma` and `stdev` leave them out and count
 * figures only, `ema` and `rsi` repeat the last level across them, and `highest` and `lowest`
 * count places, so that gaps use up the window. `atr` makes its ranges and hands them to `sma`;
 * `rsi` smooths gains and losses apart and then compares them. Each period goes through
 * `periodOf`, so the loops can rely on a whole number of at least 1.
 */
import { SCRIPT_LIMITS, type ScriptCandles, type Values } from "../protocol.ts";

/** The series that a script can ask for. It may hand in anything: only finite numbers count, the rest are gaps. */

type Given = readonly unknown[];

/**
 * Converts nothing: the text "5" is no figure, nor are NaN and Infinity.
 */
export const isFigure = (value: unknown): value is number => Number.isFinite(value);
export const within = (least: number, most: number, value: number) => Math.min(most, Math.max(least, value));

const periodOf = (n: unknown) => (isFigure(n) ? within(1, SCRIPT_LIMITS.period, Math.round(n)) : 1);

/** Computes on the figures alone, and puts the answers back between the gaps. */
function overFigures(values: Given, compute: (figures: number[]) => Values): Values {
  // `compute` must give one answer per figure, and both passes must use the same test, or the
  // answers land at the wrong places.
  const answers = compute(Array.from(values).filter(isFigure));
  let next = 0;
  return Array.from(values, (value) => (isFigure(value) ? answers[next++] : null));
}

function means(figures: readonly number[], n: number): Values {
  let sum = 0;
  return figures.map((figure, i) => {
    // The sum slides along: for 1, 2, 3 over 2 it goes 1, 3, then 3 + 3 - 1 = 5, a mean of 2.5.
    sum += figure - (i >= n ? figures[i - n] : 0);
    return i >= n - 1 ? sum / n : null;
  });
}

export const sma = (values: Given, period: unknown): Values =>
  overFigures(values, (figures) => means(figures, periodOf(period)));

export function stdev(values: Given, period: unknown): Values {
  const n = periodOf(period);
  return overFigures(values, (figures) =>
    means(figures, n).map((mean, i) => {
      if (mean === null) return null;
      let squares = 0;
      for (let k = i - n + 1; k <= i; k++) squares += (figures[k] - mean) ** 2;
      // Divides by n, not n - 1: for 1 and 3 the mean is 2, the squares add up to 2, and the
      // result is 1.
      return Math.sqrt(squares / n);
    }),
  );
}

/** Begins with the mean of the first n figures; a gap repeats the value before it. */
function smoothed(values: Given, n: number, weight: number): Values {
  let seen = 0;
  let level = 0;
  return Array.from(values, (value) => {
    // A step of 1 / seen keeps a plain mean at first: 1, 2, 3 give 1, 1.5, 2. After n figures the
    // fixed weight takes over; at 0.5 a following 6 lifts the level from 2 to 4.
    if (isFigure(value)) level += (value - level) * (++seen <= n ? 1 / seen : weight);
    return seen >= n ? level : null;
  });
}

export function ema(values: Given, period: unknown): Values {
  const n = periodOf(period);
  return smoothed(values, n, 2 / (n + 1));
}

export function rsi(values: Given, period: unknown): Values {
  const n = periodOf(period);
  // A move needs figures at two neighbouring places, so the first place and the one after a gap
  // have none. Losses come out positive too.
  const moves = (sign: 1 | -1) =>
    Array.from(values, (value, i) => {
      const before = values[i - 1];
      return isFigure(value) && isFigure(before) ? Math.max(0, sign * (value - before)) : null;
    });
  const losses = smoothed(moves(-1), n, 1 / n);
  return smoothed(moves(1), n, 1 / n).map((gain, i) => {
    const loss = losses[i];
    if (gain === null || loss === null) return null;
    // With neither gain nor loss the quotient would be NaN, so a flat series gets 50.
    return loss === 0 ? (gain === 0 ? 50 : 100) : 100 - 100 / (1 + gain / loss);
  });
}

export function atr({ high, low, close }: Pick<ScriptCandles, "high" | "low" | "close">, period: unknown): Values {
  const range = (i: number) => Math.max(high[i], close[i - 1]) - Math.min(low[i], close[i - 1]);
  // The first candle has no close before it; as a gap it stays out of the mean.
  return sma(
    close.map((_, i) => (i === 0 ? null : range(i))),
    period,
  );
}

function extreme(values: Given, period: unknown, sign: 1 | -1): Values {
  const n = periodOf(period);
  // From `first` on, the figures that can still become the extreme, the best one first.
  const line: { i: number; value: number }[] = [];
  let first = 0;
  return Array.from(values, (value, i) => {
    if (isFigure(value)) {
      // An older figure that is no better than the new one leaves the window sooner and can never
      // win again. What remains runs from best to worst, and `sign` turns the comparison round for
      // the lowest.
      while (line.length > first && sign * line[line.length - 1].value <= sign * value) line.pop();
      line.push({ i, value });
    }
    // The window moves by one place and each place adds at most one figure, so at most one
    // expires. Moving `first` spares shifting the array.
    if (line.length > first && line[first].i <= i - n) first++;
    return line.length > first ? line[first].value : null;
  });
}

export const highest = (values: Given, period: unknown): Values => extreme(values, period, 1);
export const lowest = (values: Given, period: unknown): Values => extreme(values, period, -1);
