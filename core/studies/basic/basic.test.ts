/*
 * Checks the built-in studies by running them through `calcBuiltin` on small candle sets whose
 * results can be worked out by hand. A table covers plots and events; separate tests cover the
 * daily restart of vwap, the tone of volume bars and the drawings of `drawcheck`, which need
 * longer series or other parts of the result.
 */
import { describe, expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { candlesOf, hill, type Row, realistic, rounded, told } from "../testing.ts";

/**
 * Stands in the expected plots for a bar without a value.
 */
const _ = null;

describe("known values", () => {
  // A row holds the study, its inputs, the candles, the expected plots and the events as "bar
  // name" pairs. Candles are bare prices or open, high, low, close and volume. For rsi with n = 2,
  // the closes 1, 2, 3, 4, 1 end with an average gain of 0.5 and loss of 1.5, so 100 - 100 / (1 +
  // 1/3) = 25. In vwap the last bar has volume 0 but weighs 1: (10 + 80 + 9) / 31.
  test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string]>([
    ["sma", { n: 3 }, [1, 2, 3, 2, 1], { ma: [_, _, 2, 7 / 3, 2] }, "3 price_down"],
    ["sma", { n: 3 }, [1, 2], { ma: [_, _] }, ""],
    ["sma", { n: 2, src: "high" }, hill, { ma: [_, 13, 14.5, 14.5, 12.5] }, "2 price_down"],
    ["ema", { n: 3 }, [1, 2, 3, 4, 1], { ema: [_, _, 2, 3, 2] }, "4 price_down"],
    ["bb", { n: 2, dev: 2 }, [1, 3, 3, 3], { upper: [_, 4, 3, 3], basis: [_, 2, 3, 3], lower: [_, 0, 3, 3] }, ""],
    [
      "bb",
      { n: 3, dev: 0.5 },
      [3, 3, 3, 9],
      { upper: [_, _, 3, 5 + Math.SQRT2], basis: [_, _, 3, 5], lower: [_, _, 3, 5 - Math.SQRT2] },
      "3 break_up",
    ],
    [
      "vwap",
      {},
      [
        [1, 1, 1, 1, 10],
        [4, 4, 4, 4, 20],
        [9, 9, 9, 9, 0],
      ],
      { vwap: [1, 3, 99 / 31] },
      "",
    ],
    ["sar", {}, hill.slice(0, 2), { sar: [_, 9] }, ""],
    [
      "sar",
      {},
      [
        [10, 12, 9, 11],
        [11, 14, 8, 13],
      ],
      { sar: [_, 14] },
      "1 flip_down",
    ],
    ["sar", {}, hill, { sar: [_, 9, 9, 15, 15] }, "3 flip_down"],
    ["rsi", { n: 2 }, [1, 2, 3, 4, 1], { rsi: [_, _, 100, 100, 25] }, "4 leave_overbought 4 oversold"],
    ["rsi", { n: 2 }, [5, 5, 5, 5], { rsi: [_, _, 50, 50] }, ""],
    [
      "macd",
      { fast: 1, slow: 2, signal: 2 },
      [1, 3, 4, 4],
      { macd: [_, 1, 2 / 3, 2 / 9], signal: [_, _, 5 / 6, 4 / 9], hist: [_, _, -1 / 6, -2 / 9] },
      "",
    ],
    [
      "macd",
      { fast: 1, slow: 2, signal: 2, sig: "ema" },
      [1, 3, 4, 4],
      { macd: [_, 1, 2 / 3, 2 / 9], signal: [_, _, 5 / 6, 23 / 54], hist: [_, _, -1 / 6, -11 / 54] },
      "",
    ],
    ["stoch", { k: 2, slow: 2, d: 2 }, hill, { k: [_, _, 700 / 9, 40, 200 / 13], d: [_, _, _, 530 / 9, 360 / 13] }, ""],
    ["stoch", { k: 2, slow: 1, d: 1 }, [4, 4, 4], { k: [_, 100, 100], d: [_, 100, 100] }, ""],
    ["atr", { n: 2 }, hill, { atr: [_, _, 3, 4, 4.5] }, ""],
    [
      "volume",
      {},
      [
        [1, 1, 1, 1, 7],
        [1, 1, 1, 1, 0],
      ],
      { vol: [7, 0] },
      "",
    ],
  ])("%s %j of %j", (id, inputs, rows, plots, events) => {
    const result = calcBuiltin(id, candlesOf(rows), inputs)!;
    // Both sides are rounded, so fractions such as 7 / 3 needn't agree to the last bit. Plots that
    // a row doesn't name go unchecked.
    expect(rounded(result.plots)).toMatchObject(rounded(plots));
    // The whole text must match, so an unexpected event fails too.
    expect(told(result)).toBe(events);
  });
});

test("vwap begins again with every server day", () => {
  const candles = realistic(60);
  const { vwap } = calcBuiltin("vwap", candles)!.plots;
  const { high, low, close } = candles[24];
  // On the first bar of a day the average is that bar's own typical price; one bar later it
  // already mixes two.
  expect(vwap[24]).toBeCloseTo((high + low + close) / 3, 10);
  expect(vwap[25]).not.toBeCloseTo((candles[25].high + candles[25].low + candles[25].close) / 3, 10);
});

test("a doji counts as a rising bar", () => {
  // The first candle closes where it opened and gets 1; the second falls from 2 to 1 and gets -1.
  expect(
    calcBuiltin(
      "volume",
      candlesOf([
        [1, 2, 1, 1],
        [2, 2, 1, 1],
      ]),
    )!.tone,
  ).toEqual([1, -1]);
});

test("drawcheck draws one of everything", () => {
  // Without candles the lists are there but empty.
  expect(calcBuiltin("drawcheck", [])!.draw).toMatchObject({ boxes: [], hlines: [], marks: [] });
  expect(calcBuiltin("drawcheck", realistic(40))!.draw!.boxes).toHaveLength(0);
  const candles = realistic(200);
  const draw = calcBuiltin("drawcheck", candles)!.draw!;
  // With 200 candles the boxes start 40 and 20 bars before the end; the second has no right edge.
  expect(draw.boxes!.map(({ i1, i2 }) => [i1, i2])).toEqual([
    [160, 170],
    [180, null],
  ]);
  // The line starts at bar 140 = 200 - 60, the first of the bars whose highest high it marks.
  expect(draw.hlines![0]).toMatchObject({
    v: Math.max(...candles.slice(-60).map((bar) => bar.high)),
    i1: 140,
    text: "HI",
  });
  // An exact sum: spreading volume over the rows may neither lose nor double a tick.
  expect(draw.profile!.rows.reduce((sum, row) => sum + row.vol, 0)).toBe(
    candles.slice(-60).reduce((sum, bar) => sum + bar.tick_volume, 0),
  );
  expect(draw.marks!.length).toBeGreaterThan(3);
});
