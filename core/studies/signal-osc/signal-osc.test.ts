import { expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { beginnings, candlesOf, type Row, realistic, rounded, told } from "../testing.ts";

const _ = null;

test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string]>([
  [
    // Over two closes, momentum is half the last step, and a step smaller than the one before it is a squeeze.
    "squeeze",
    { n: 2, bb: 2, kc: 1 },
    [0, 4, 6, 6, 3, 5],
    { mom: [_, _, 1, 0, -1.5, 1], on: [_, _, 0, 0, _, 0], off: [_, 0, _, _, 0, _] },
    "2 squeeze_on 4 mom_down 4 fired 5 mom_up 5 squeeze_on",
  ],
  [
    // Worked out in fractions. The bounds are told only where WT1 lies beyond them.
    "wavetrend",
    { ch: 2, avg: 1, ob: 30, os: -30 },
    [3, 9, 8, 5, 5, 1, 1, 3, 6, 6, 7, 8],
    {
      wt1: [
        ...[_, _, 24.24242424, -45.90163934, -31.46067416, -83.78870674],
        ...[-45.58969277, 59.52667469, 80.4086444, 44.57028357, 61.37331112, 65.96847247],
      ],
      wt2: [
        ...[_, _, _, _, _, -34.227149],
        ...[-51.68517825, -25.32809974, 2.6392299, 34.72897747, 61.46972845, 63.08017789],
      ],
    },
    "6 bull_cross 6 bull_cross_os 10 bear_cross 10 bear_cross_ob 11 bull_cross",
  ],
  [
    // Over one bar the RSI is 100, 50 or 0. The stop is half its last step away, and both sides of it trail.
    "qqe",
    { n: 1, smooth: 1, factor: 0.5 },
    [1, 2, 3, 3, 2, 3],
    { rsi: [_, 100, 100, 50, 0, 100], trail: [_, _, 100, 75, 25, 50] },
    "3 bear_cross 4 below_50 5 bull_cross 5 above_50",
  ],
  [
    // On bar 4 nothing has moved for two closes: 0 meets its own band and is no spike.
    "vixfix",
    { n: 2, bb: 2, mult: 0.5 },
    [10, 9, 8, 8, 8, [8, 8, 4, 8], [8, 8, 3, 8]],
    { wvf: [_, 10, 100 / 9, 0, 0, 50, 62.5], upper: [_, _, 95 / 9 + 5 / 18, 75 / 9, 0, 37.5, 59.375] },
    "2 spike 5 spike",
  ],
  // Near the highest of two bars is enough, though far under the band.
  ["vixfix", { n: 2, bb: 2, mult: 10, look: 2 }, [10, 9, 8.2, 8.2], { wvf: [_, 10, 80 / 9, 0] }, "1 spike"],
  [
    "tdi",
    { rsi: 1, band: 2, fast: 1, slow: 2 },
    [1, 2, 1, 1, 2],
    {
      price: [_, 100, 0, 50, 100],
      signal: [_, _, 50, 25, 75],
      upper: [_, _, 130.925, 65.4625, 115.4625],
      base: [_, _, 50, 25, 75],
      lower: [_, _, -30.925, -15.4625, 34.5375],
    },
    "3 bull_cross 3 above_base",
  ],
])("%s %j of %j", (id, inputs, rows, plots, events) => {
  const result = calcBuiltin(id, candlesOf(rows), inputs)!;
  expect(rounded(result.plots)).toMatchObject(rounded(plots));
  expect(told(result)).toBe(events);
});

test.each<[string, Record<string, number>]>([
  ["squeeze", { mom: 38 }],
  ["wavetrend", { wt1: 38, wt2: 41 }],
  ["qqe", { rsi: 18, trail: 71 }],
  ["vixfix", { wvf: 21, upper: 40 }],
  ["tdi", { price: 14, signal: 19, upper: 46, base: 46, lower: 46 }],
])("%s begins at %j", (id, first) => {
  expect(beginnings(calcBuiltin(id, realistic(80))!)).toMatchObject(first);
});

test.each(["squeeze", "wavetrend", "vixfix", "tdi"])("%s has nothing to tell of a market that stands still", (id) => {
  const moving = realistic(200).map(({ close }) => close);
  const { events } = calcBuiltin(id, candlesOf([...moving, ...new Array<number>(800).fill(moving[199])]))!;
  expect(events!.length).toBeGreaterThan(0);
  expect(events!.filter(({ i }) => i > 260)).toEqual([]);
});

test("what is drawn beside the lines", () => {
  expect(calcBuiltin("squeeze", candlesOf([0, 4, 6, 6, 3, 5]), { n: 2 })!.tone).toEqual([1, 1, 1, 1, -1, 1]);
  const { draw } = calcBuiltin("vixfix", candlesOf([10, 9, 8, 8]), { n: 2, bb: 2, mult: 0.5 })!;
  expect(draw).toEqual({ bg: [_, _, "up", _] });
});
