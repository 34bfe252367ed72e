/*
 * Compares each indicator with lists worked out by hand, warm-up included, then checks the helpers
 * that return a single number. The flat series matter as much as the moving ones: they lead to
 * divisions by zero and show up rounding left in running sums.
 */
import { expect, test } from "vitest";
import { candlesOf, rounded, hill as rows } from "../studies/testing.ts";
import {
  adx,
  atr,
  bollinger,
  correlation,
  ema,
  emaBars,
  highest,
  last,
  lowest,
  percentileRank,
  rsi,
  slopeInAtr,
  sma,
  stochastic,
} from "./indicators.ts";

/**
 * Stands for "no value yet"; `toEqual` takes NaN as equal to NaN.
 */
const _ = Number.NaN;
/**
 * The default of 0.1 has no exact binary form, so careless sums over it would drift.
 */
const flat = (count: number, price = 0.1) => new Array<number>(count).fill(price);
const flatBars = (count: number) => candlesOf(flat(count));
const hill = candlesOf(rows);

// The smoothing starts from a plain average. For the ema, (1 + 2 + 3) / 3 = 2, then halfway to 5
// gives 3.5. For the rsi, average gains of 1 and losses of 0 become 0.5 and 1 after the fall of 2,
// which makes 100 / 3.
test.each<[string, Record<string, number[]> | number[], Record<string, number[]> | number[]]>([
  ["sma", sma([1, 2, 6, 4], 2), [_, 1.5, 4, 5]],
  ["ema of too few", ema([1, 2], 3), [_, _]],
  ["ema", ema([1, 2, 3, 5], 3), [_, _, 2, 3.5]],
  ["an atr of one is the true range", atr(hill, 1), [3, 3, 3, 5, 4]],
  ["atr", atr(hill, 2), [_, 3, 3, 4, 4]],
  ["rsi of too few", rsi([1, 2, 3], 3), [_, _, _]],
  ["rsi", rsi([1, 2, 3, 1], 2), [_, _, 100, 100 / 3]],
  ["rsi of a flat price", rsi(flat(4), 2), [_, _, 50, 50]],
  [
    "bollinger",
    bollinger([1, 3, -3], 2, 2),
    { upper: [_, 4, 6], middle: [_, 2, 0], lower: [_, 0, -6], widthPct: [_, 200, _] },
  ],
  ["stochastic", stochastic(hill, 2, 2, 2), { k: [_, _, 700 / 9, 40, 200 / 13], d: [_, _, _, 530 / 9, 360 / 13] }],
  ["stochastic without a range", stochastic(flatBars(4), 2, 2, 2), { k: [_, _, 100, 100], d: [_, _, _, 100] }],
  [
    // Sums of the ranges 6, 8, 8; of the ways up 3, 1.5, 0.75; of the ways down 0, 3, 3.5.
    "adx",
    adx(hill, 2),
    {
      adx: [_, _, _, 200 / 3, (200 / 3 + 1100 / 17) / 2],
      plusDi: [_, _, 50, 18.75, 9.375],
      minusDi: [_, _, 0, 37.5, 43.75],
    },
  ],
  [
    "adx of a market that has not moved",
    adx(flatBars(5), 2),
    { adx: [_, _, _, 0, 0], plusDi: [_, _, 0, 0, 0], minusDi: [_, _, 0, 0, 0] },
  ],
  ["adx of too few", adx(hill.slice(0, 4), 2), { adx: flat(4, _), plusDi: flat(4, _), minusDi: flat(4, _) }],
])("%s", (_name, actual, expected) => {
  // Both sides are rounded, so the last binary digits do not decide.
  expect(rounded(actual)).toEqual(rounded(expected));
});

test("bands of a flat price lie on it", () => {
  // The five prices of 9.7 have left the window of 20 by the end and must leave no trace in the
  // bands.
  const { upper, middle, lower, widthPct } = bollinger([...flat(5, 9.7), ...flat(30)], 20);
  expect([upper, middle, lower, widthPct].map(last)).toEqual([0.1, 0.1, 0.1, 0]);
});

test("single figures", () => {
  // Three and a half periods make 70 and 700; for 400 they would make 1400, which is capped at
  // 1000.
  expect([20, 200, 400].map(emaBars)).toEqual([70, 700, 1000]);
  // The 9 has no partner in the shorter list and is ignored; otherwise the fit would not be
  // perfect.
  expect(correlation([1, 2, 3, 9], [2, 4, 6])).toBeCloseTo(1, 12);
  expect(correlation([1, 2, 3, 4], [1, -1, -1, 1])).toBeCloseTo(0, 12);
  expect([correlation(flat(3), [1, 2, 3]), correlation([1], [2])]).toEqual([_, _]);
  // The NaN in the sample is not counted: 3, 1 and 2 out of four known values are not above 3,
  // hence 0.75.
  expect([5, 3, 0, _].map((value) => percentileRank([_, 3, 1, 5, 2], value))).toEqual([1, 0.75, 0, _]);
  expect(percentileRank([_], 1)).toBe(_);
  // From 1 to 9 over two candles is 4 per candle, or 2 true ranges of 2.
  expect(slopeInAtr([1, 2, 9], [1, 1, 2], 2, 2)).toBe(2);
  // The first divides by a range of 0, the second reaches back before the start of the list.
  expect([slopeInAtr([1, 2], [1, 0], 1, 1), slopeInAtr([1, 2], [1, 1], 0, 1)]).toEqual([_, _]);
  // Bounds outside the list are cut to it; a range that ends before it begins holds no candle and
  // leaves the starting infinity.
  expect([highest(hill, -3, 1), highest(hill, 3, 99), highest(hill, 2, 1)]).toEqual([14, 14, Number.NEGATIVE_INFINITY]);
  expect([lowest(hill, -3, 1), lowest(hill, 3, 99), lowest(hill, 2, 1)]).toEqual([9, 7, Number.POSITIVE_INFINITY]);
});
