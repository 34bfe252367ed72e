/*
 * Checks the running averages and window routines in three ways: against small tables worked out
 * by hand, against the plain formula over sampled windows of a long series, and for exact results
 * where the price is flat. The later tests pin down the edge cases of crossings, the order of
 * merged events, the series derived from candles, and where calendar periods begin.
 */
import { describe, expect, test } from "vitest";
import { ema2, linreg, rsiOf, sma2, stdev, sum, wilder, wma } from "./averages.ts";
import { Bars, type Series, source, trueRange } from "./bars.ts";
import { periodOf } from "./periods.ts";
import { crossings, later, merged, rolling, rollingBar } from "./series.ts";
import { candlesOf, realistic } from "./testing.ts";

/**
 * Stands for a missing value. toEqual takes NaN as equal to NaN, so the expected lists can spell
 * out the gaps.
 */
const _ = Number.NaN;
const series = (...values: number[]) => Float64Array.from(values);

describe("running averages", () => {
  // In the RSI row 1, 2, 1, 3 over two steps, gain and loss both average 0.5 at first, which gives
  // 50. The step of 2 then makes them 1.25 and 0.25, and 100 * 1.25 / 1.5 is 50 + 100 / 3.
  test.each([
    [sma2, [1, 2, 3, 4], 3, [_, _, 2, 3]],
    [sma2, [_, 1, 2, 3], 2, [_, _, 1.5, 2.5]],
    // A hole is skipped, and the average goes on over the last two values.
    [sma2, [1, 3, _, 5, _, _, 7], 2, [_, 2, _, 4, _, _, 6]],
    [ema2, [1, 2, 3, 4], 3, [_, _, 2, 3]],
    [ema2, [1, 2, 3, _, 4], 3, [_, _, 2, _, 3]],
    [wilder, [1, 2, 3, 4], 3, [_, _, 2, 8 / 3]],
    [ema2, [0.1, _, 1e9], 1, [0.1, _, 1e9]],
    [wilder, [0.1, _, 1e9], 1, [0.1, _, 1e9]],
    [sum, [1, 2, 3, 4], 3, [_, _, 6, 9]],
    [wma, [1, 2, 3, _, 4, 6], 2, [_, 5 / 3, 8 / 3, _, _, 16 / 3]],
    [linreg, [1, 2, 4, 8], 3, [_, _, 23 / 6, 23 / 3]],
    [linreg, [1, 2], 1, [_, _]],
    [stdev, [2, 4, 4, 4, 5, 5, 7, 9], 8, [_, _, _, _, _, _, _, 2]],
    [rsiOf, [1, 2, 1, 3], 2, [_, _, 50, 50 + 100 / 3]],
    [rsiOf, [5, 5, 5], 2, [_, _, 50]],
  ])("%o of %j over %i", (average, values, n, expected) => {
    const rounded = (list: ArrayLike<number>) => Array.from(list, (value) => Number(value.toFixed(12)));
    expect(rounded(average(series(...values), n))).toEqual(rounded(expected));
  });

  // The plain formulas, over every window anew.
  const mean = (window: Series) => window.reduce((a, b) => a + b) / window.length;
  // rollingBar returns positions in the whole series, which a lone window can't know, so both
  // sides are compared as bars since the lowest. lastIndexOf picks the latest of equal values, as
  // rollingBar does.
  const plain: [string, (values: Series, n: number) => Series, (window: Series) => number][] = [
    ["sma2", sma2, mean],
    ["stdev", stdev, (window) => Math.sqrt(mean(window.map((x) => (x - mean(window)) ** 2)))],
    [
      "wma",
      wma,
      (window) => window.reduce((a, x, j) => a + x * (j + 1), 0) / ((window.length * (window.length + 1)) / 2),
    ],
    ["highest", (values, n) => rolling(values, n, true), (window) => Math.max(...window)],
    ["lowest", (values, n) => rolling(values, n, false), (window) => Math.min(...window)],
    [
      "bar of the lowest",
      (v, n) => Float64Array.from(rollingBar(v, n, false), (at, i) => i - at),
      (window) => window.length - 1 - window.lastIndexOf(Math.min(...window)),
    ],
  ];

  test.each(plain)("%s forgets a price a million times higher", (_name, running, formula) => {
    const values = new Bars(realistic(3000)).close;
    // Fills bars 500 to 502. A bare running sum would keep the rounding error of such values after
    // they left the window, and their squares, 1e16, are too large for a double to hold every
    // integer.
    values.fill(1e8, 500, 503);
    for (const n of [1, 2, 14, 500]) {
      const out = running(values, n);
      // Starts at the first full window and samples every seventh bar, because the plain formula
      // walks the whole window each time.
      for (let i = n - 1; i < values.length; i += 7) {
        const expected = formula(values.subarray(i - n + 1, i + 1));
        // The tolerance is relative for large results, 0.1 at 1e8, and 1e-9 for those below 1,
        // such as a deviation of 0.
        expect(Math.abs(out[i] - expected)).toBeLessThanOrEqual(1e-9 * Math.max(1, Math.abs(expected)));
      }
    }
  });

  test("a flat price has exactly itself as its average", () => {
    const values = series(...Array.from({ length: 40 }, (_, i) => (i < 20 ? Math.sin(i) * 1e5 : 0.1)));
    // The window at bar 30 holds bars 24 to 30, each 0.1. Adding and dividing may miss 0.1 by its
    // last digit, and toBe allows no such difference.
    for (const average of [sma2, wma]) expect(average(values, 7)[30]).toBe(0.1);
    expect(stdev(values, 7)[30]).toBe(0);
  });
});

// In 0, 1, 0 against 1, bar 1 only arrives on the line, and bar 2 leaves it downward. After a gap
// there is no earlier side to compare with, so the rise to 2 isn't told, but the fall after it is.
test.each([
  [[1, 1, 2], 1, ["2 up"]],
  [[2, 1, 1, 0], 1, ["3 down"]],
  [[0, 1, 0], 1, ["2 down"]],
  [[0, _, 2, 0], 1, ["3 down"]],
  [[0, 2, 0], [1, 2, -1], ["2 up"]],
])("%j crosses %j: %j", (a, b, expected) => {
  const events = crossings(series(...a), typeof b === "number" ? b : series(...b), "up", "down");
  expect(events.map(({ i, key }) => `${i} ${key}`)).toEqual(expected);
});

test("merged lists keep their order on one bar", () => {
  const events = (key: string, ...bars: number[]) => bars.map((i) => ({ i, key }));
  const all = merged(events("a", 1, 3, 3), events("b", 0, 3), events("c", 1, 9));
  expect(all.map(({ i, key }) => `${i}${key}`).join(" ")).toBe("0b 1a 1c 3a 3a 3b 9c");
});

test("candles as series", () => {
  const bars = new Bars(
    candlesOf([
      [1, 5, 1, 4],
      [9, 9, 8, 8],
      [2, 3, 2, 2],
    ]),
  );
  // The first bar has only its own length, 5 - 1. The others reach to the close before them: 9 - 4
  // = 5 and 8 - 2 = 6.
  expect([...trueRange(bars)]).toEqual([4, 5, 6]);
  expect([...source(bars, "hlc3")]).toEqual([10 / 3, 25 / 3, 7 / 3]);
  // An unknown name falls back to the closes, and toBe demands the same array, not a copy.
  expect(source(bars, "anything")).toBe(bars.close);
  expect([...later(bars.close, 2)]).toEqual([_, _, 4]);
  expect([...later(bars.close, 5)]).toEqual([_, _, _]);
});

test("weeks begin on Monday, also over the turn of a year", () => {
  const weeks = ["2023-12-31", "2024-01-01", "2024-01-07", "2024-01-08"].map((day) =>
    periodOf(`${day}T12:00:00Z`, "week"),
  );
  // 2023-12-31 and 2024-01-07 are Sundays, so each ends a week. Only the differences are fixed
  // here, not the number a week has.
  expect(weeks.map((week) => week - weeks[0])).toEqual([0, 1, 1, 2]);
  expect(periodOf("2024-01-31T23:59:00Z", "month")).not.toBe(periodOf("2024-02-01T00:00:00Z", "month"));
  expect(periodOf("2024-01-31T23:59:00Z", "day")).not.toBe(periodOf("2024-02-01T00:00:00Z", "day"));
});
