/*
 * Pins the momentum studies to figures worked out by hand. Cases run through calcBuiltin by id, as
 * candles in and plots and events out, so they cover the catalogue entry and the inputs as well as
 * the arithmetic. One table checks values and events on tiny inputs, a second checks where the
 * lines begin with default inputs, and two tests guard the bar colours and the silence of a flat
 * market.
 */
import { describe, expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { beginnings, candlesOf, hill, type Row, realistic, rounded, told } from "../testing.ts";

/**
 * Stands for a bar without a value, to keep the expected rows short.
 */
const _ = null;
const none = (bars: number): null[] => new Array(bars).fill(null);
/**
 * Starts at 1, so bar i holds i + 1 and averages over it are easy to check by hand.
 */
const ramp = (bars: number): number[] => Array.from({ length: bars }, (_, i) => i + 1);

describe("known values", () => {
  // A case holds id, inputs, bars, expected plots and expected events, the events as bar index and
  // name. A lone number serves as a bar whose prices are all equal; four numbers are open, high,
  // low and close. Traced for the first osma case: the averages of 1 and 2 bars differ by 1 on bar
  // 1 and by 4 - 10 / 3 = 2 / 3 on bar 2, whose mean is 5 / 6, so bar 2 shows 2 / 3 - 5 / 6 = -1 /
  // 6.
  test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string]>([
    [
      // The RSI is 100, 100, 25, 50.
      "stochrsi",
      { rsi: 2, n: 2, k: 1, d: 2 },
      [1, 2, 3, 4, 1, 2],
      { k: [_, _, _, 50, 0, 100], d: [_, _, _, _, 25, 50] },
      "4 oversold 5 bull_cross 5 overbought",
    ],
    ["stochrsi", { rsi: 2, n: 2, k: 1, d: 2 }, [5, 5, 5, 5, 5], { k: [_, _, _, 50, 50], d: [_, _, _, _, 50] }, ""],
    [
      "cci",
      { n: 4 },
      [9, 9, 9, 5, 30, 30, 30, 30],
      { cci: [_, _, _, -400 / 3, 400 / 3, 200 / 3, 400 / 9, 0] },
      "4 above_100 4 zero_up",
    ],
    ["wpr", { n: 2 }, hill, { wpr: [_, -20, -25, -250 / 3, -600 / 7] }, "3 oversold"],
    ["wpr", { n: 2 }, [2, 2, 1, 4], { wpr: [_, -50, -100, 0] }, "2 oversold 3 overbought"],
    ["momentum", { n: 2 }, [4, 5, 4, 10, 0, 3, 7], { mom: [_, _, 100, 200, 0, 30, _] }, "3 up_100 4 down_100"],
    [
      "ao",
      {},
      [...ramp(34), 0, 0, 0],
      { ao: [...none(33), 14.5, 26 - 594 / 34, 19.8 - 592 / 34, 13.4 - 589 / 34] },
      "36 zero_down",
    ],
    ["ac", {}, [...ramp(38), 0], { ac: [...none(37), 0, 0.8 * (29.2 - 726 / 34 - 14.5)] }, "38 zero_down"],
    ["osma", { fast: 1, slow: 2, signal: 2 }, [1, 3, 4, 4, 10], { osma: [_, _, -1 / 6, -2 / 9, 25 / 27] }, "4 zero_up"],
    [
      "osma",
      { fast: 2, slow: 1, signal: 2 },
      [1, 3, 4, 4, 10],
      { osma: [_, _, 1 / 6, 2 / 9, -25 / 27] },
      "4 zero_down",
    ],
    ["demarker", { n: 2 }, [...hill, [8, 20, 8, 20]], { dem: [_, _, 1, 0.25, 0, 9 / 11] }, "3 oversold 5 overbought"],
    ["demarker", { n: 2 }, [4, 4, 4], { dem: [_, _, 0.5] }, ""],
    [
      "rvi",
      { n: 2 },
      [...hill, [8, 20, 8, 20], [20, 22, 18, 18], [18, 19, 10, 10], [10, 10, 2, 2]],
      {
        rvi: [_, _, _, _, -3 / 43, -5 / 56, 15 / 74, 12 / 43, -6 / 91],
        signal: [
          ...none(7),
          (12 / 43 + (2 * 15) / 74 - (2 * 5) / 56 - 3 / 43) / 6,
          (-6 / 91 + (2 * 12) / 43 + (2 * 15) / 74 - 5 / 56) / 6,
        ],
      },
      "8 bear_cross",
    ],
    ["rvi", { n: 1 }, [4, 4, 4, 4], { rvi: [_, _, _, _] }, ""],
    [
      // No percentage of nothing; the signal passes over the gap.
      "trix",
      { n: 1, signal: 2 },
      [2, 3, 0, 6, 3],
      { trix: [_, 50, -100, _, -50], signal: [_, _, -25, _, -125 / 3] },
      "2 zero_down",
    ],
    ["bulls", { n: 2 }, [...hill, [18, 20, 18, 18]], { bulls: [_, 2, 5 / 3, 26 / 9, 53 / 27, 404 / 81] }, ""],
    [
      "bears",
      { n: 2 },
      [...hill, [18, 20, 18, 18]],
      { bears: [_, -1, -4 / 3, -19 / 9, -55 / 27, 242 / 81] },
      "5 zero_up",
    ],
  ])("%s %j of %j", (id, inputs, rows, plots, events) => {
    const result = calcBuiltin(id, candlesOf(rows), inputs)!;
    // Both sides go through rounded, so a fraction need not match to its last bit. A case may
    // leave out a plot, but one it lists is compared over its full length.
    expect(rounded(result.plots)).toMatchObject(rounded(plots));
    expect(told(result)).toBe(events);
  });
});

// The warm-ups add up. In trix, three averages of 15 take 3 * 14 = 42 bars, the step from bar to
// bar one more, giving 43, and the signal of 9 another 8, giving 51. The 60 bars leave room for
// the latest of them.
test.each<[string, Record<string, number>]>([
  ["stochrsi", { k: 29, d: 31 }],
  ["cci", { cci: 13 }],
  ["wpr", { wpr: 13 }],
  ["momentum", { mom: 14 }],
  ["ao", { ao: 33 }],
  ["ac", { ac: 37 }],
  ["osma", { osma: 33 }],
  ["demarker", { dem: 14 }],
  ["rvi", { rvi: 12, signal: 15 }],
  ["trix", { trix: 43, signal: 51 }],
  ["bulls", { bulls: 12 }],
  ["bears", { bears: 12 }],
])("%s begins at %j", (id, first) => {
  expect(beginnings(calcBuiltin(id, realistic(60))!)).toMatchObject(first);
});

// On a steady ramp both lines stand level, and level counts as 1, even on the first bar with a
// value; the drop to 0 turns the last bar to -1.
test("ao and ac colour a bar down only where it is lower than the one before", () => {
  expect(calcBuiltin("ao", candlesOf([...ramp(35), 0]))!.tone!.slice(-3)).toEqual([1, 1, -1]);
  expect(calcBuiltin("ac", candlesOf([...ramp(39), 0]))!.tone!.slice(-3)).toEqual([1, 1, -1]);
});

// The RSI's range is the divisor, so the slightest rounding noise in a flat RSI would swing the
// line across its full scale. From bar 220 on, the 14-bar window and both 3-bar averages see
// nothing but flat bars, and the result has to be exactly 50.
test("stochrsi stays silent while the price stands still", () => {
  const walk = realistic(200).map(({ close }) => close);
  const { plots, events } = calcBuiltin("stochrsi", candlesOf([...walk, ...new Array(200).fill(walk[199])]))!;
  expect(new Set([...plots.k.slice(220), ...plots.d.slice(220)])).toEqual(new Set([50]));
  expect(events!.filter(({ i }) => i >= 220)).toEqual([]);
});
