/*
 * Pins the trend studies to figures worked out by hand. Cases run through calcBuiltin by id, from
 * candles to finished result. One table checks values and events on tiny inputs, the next checks
 * the first bar with a value under default inputs, and the last group checks what goes to the
 * drawing code: line tones, shifts, clouds and marks.
 */
import { describe, expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { beginnings, candlesOf, type Row, realistic, rounded, told } from "../testing.ts";

/**
 * A bar without a value, in plots and in line tones alike.
 */
const _ = null;

describe("known values", () => {
  // Inputs are chosen so that the interesting bar comes early. In the adx case the level of 34
  // lies between the last two values, 100 / 3 = 33.3 and 425 / 12 = 35.4, so strong_trend fires on
  // bar 4. In the dema case the first average runs 2, 4, 3, 5.5 from bar 2 and the second 3, 4.25
  // from bar 4, giving 2 * 3 - 3 = 3 and 2 * 5.5 - 4.25 = 6.75.
  test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string]>([
    ["wma", { n: 3 }, [1, 2, 6, 4, 0], { wma: [_, _, 23 / 6, 13 / 3, 7 / 3] }, "3 price_down"],
    ["hma", { n: 4 }, [1, 2, 4, 8, 8, 2, 20], { hma: [_, _, _, _, 817 / 90, 5, 184 / 15] }, "6 price_up 6 turn_up"],
    ["hma", { n: 1 }, [1, 2, 1], { hma: [1, 2, 1] }, "2 turn_down"],
    ["dema", { n: 3 }, [1, 2, 3, 6, 2, 8], { dema: [_, _, _, _, 3, 6.75] }, "5 price_up"],
    ["tema", { n: 3 }, [1, 2, 3, 6, 2, 8, 3, 9], { tema: [_, _, _, _, _, _, 23 / 6, 787 / 96] }, "7 price_up"],
    [
      "ichimoku",
      { tenkan: 1, kijun: 2, senkou: 3 },
      [1, 2, 6, 4, 0, 9, 0],
      {
        tenkan: [1, 2, 6, 4, 0, 9, 0],
        kijun: [_, 1.5, 4, 5, 2, 4.5, 4.5],
        spanA: [_, 1.75, 5, 4.5, 1, 6.75, 2.25],
        spanB: [_, _, 3.5, 4, 3, 4.5, 4.5],
        chikou: [1, 2, 6, 4, 0, 9, 0],
      },
      "3 tk_cross_down 5 tk_cross_up 5 cloud_break_up 6 tk_cross_down 6 cloud_break_down",
    ],
    [
      "supertrend",
      { n: 1, mult: 1 },
      [
        [10, 12, 8, 10],
        [10, 11, 9, 11],
        [11, 11, 5, 5],
        [5, 6, 4, 6],
        [6, 13, 6, 13],
      ],
      { st: [6, 8, 12, 7, 3], up: [6, 8, _, _, 3], down: [_, _, 12, 7, _] },
      "2 flip_down 4 flip_up",
    ],
    [
      // The first close lies below its band already: still a beginning, no flip.
      "supertrend",
      { n: 1, mult: 0.1 },
      [
        [10, 12, 8, 8],
        [8, 9, 7, 8],
      ],
      { st: [9.6, 7.8] },
      "",
    ],
    [
      "adx",
      { n: 2, lvl: 34 },
      [
        [9, 10, 8, 9],
        [9, 12, 9, 11],
        [11, 11, 7, 8],
        [8, 15, 8, 14],
        [14, 15, 3, 4],
      ],
      {
        pdi: [_, _, 200 / 7, 1000 / 21, 1000 / 69],
        mdi: [_, _, 200 / 7, 200 / 21, 2200 / 69],
        adx: [_, _, _, 100 / 3, 425 / 12],
      },
      "3 di_cross_up 4 di_cross_down 4 strong_trend",
    ],
    ["adx", { n: 2 }, [5, 5, 5, 5], { pdi: [_, _, _, _], mdi: [_, _, _, _], adx: [_, _, _, _] }, ""],
    [
      // The lines cross where they are drawn: the values themselves do so one bar earlier.
      "alligator",
      { jaw: 2, jawShift: 2, teeth: 3, teethShift: 1, lips: 1, lipsShift: 1 },
      [1, 3, 2, 6, 6],
      { jaw: [_, 2, 2, 4, 5], teeth: [_, _, 2, 10 / 3, 38 / 9], lips: [1, 3, 2, 6, 6] },
      "4 lips_cross_up",
    ],
    ["aroon", { n: 2 }, [1, 3, 3, 2, 0], { up: [_, _, 100, 50, 0], down: [_, _, 0, 100, 100] }, "3 down_cross"],
    [
      // 4.8 is too near to 5 for a low, and 6 takes the place of 5.
      "zigzag",
      { depth: 1, dev: 10 },
      [1, 3, 2, 5, 4.8, 6, 1, 2],
      { zz: [_, 3, 2, 10 / 3, 14 / 3, 6, 1, _] },
      "2 new_high 3 new_low 6 new_high 7 new_low",
    ],
    ["zigzag", { depth: 1 }, [5, [5, 9, 1, 5], 5], { zz: [_, 1, _] }, "2 new_high 2 new_low"],
    ["zigzag", { depth: 2 }, [1, 2, 3, 2], { zz: [_, _, _, _] }, ""],
  ])("%s %j of %j", (id, inputs, rows, plots, events) => {
    const result = calcBuiltin(id, candlesOf(rows), inputs)!;
    // Plots that a case does not list go unchecked, which is why some supertrend cases name st
    // alone; a listed plot has to match on every bar.
    expect(rounded(result.plots)).toMatchObject(rounded(plots));
    // An empty string demands that no event fires, so a false flip or cross fails the case too.
    expect(told(result)).toBe(events);
  });
});

test.each<[string, Record<string, number>]>([
  ["wma", { wma: 19 }],
  ["hma", { hma: 23 }],
  ["dema", { dema: 26 }],
  ["tema", { tema: 39 }],
  ["ichimoku", { tenkan: 8, kijun: 25, spanA: 25, spanB: 51, chikou: 0 }],
  ["supertrend", { st: 9, up: 9 }],
  ["adx", { adx: 27, pdi: 14, mdi: 14 }],
  ["alligator", { jaw: 12, teeth: 7, lips: 4 }],
  ["aroon", { up: 14, down: 14 }],
])("%s begins at %j", (id, first) => {
  expect(beginnings(calcBuiltin(id, realistic(60))!)).toMatchObject(first);
});

describe("drawing", () => {
  // With n = 1 the average is the price itself, so the tones can be read straight off the closes.
  // The first bar has no slope and therefore no tone.
  test("hma takes the colour of its slope, level counting as up", () => {
    const { draw } = calcBuiltin("hma", candlesOf([1, 2, 2, 1]), { n: 1 })!;
    expect(draw).toEqual({ lineTones: { hma: [_, "up", "up", "down"] } });
  });

  // No bars are needed: cloud and shifts depend on the inputs alone and have to be there even for
  // an empty chart.
  test("ichimoku's cloud runs ahead and its chikou behind", () => {
    expect(calcBuiltin("ichimoku", [])!.draw).toEqual({
      clouds: [{ a: "spanA", b: "spanB", up: "up", down: "down" }],
      shift: { spanA: 26, spanB: 26, chikou: -26 },
    });
  });

  // The two lines take turns, each with a gap where the other runs. The first bar starts a line
  // without a mark, because nothing has flipped yet.
  test("supertrend marks its flips", () => {
    const rows = [
      [10, 12, 8, 10],
      [10, 11, 5, 5],
      [5, 13, 5, 13],
    ];
    expect(calcBuiltin("supertrend", candlesOf(rows), { n: 1, mult: 0.5 })!.draw).toEqual({
      lineTones: { up: ["up", _, "up"], down: [_, "down", _] },
      marks: [
        { i: 1, v: 11, dir: -1, tone: "down" },
        { i: 2, v: 5, dir: 1, tone: "up" },
      ],
    });
  });
});
