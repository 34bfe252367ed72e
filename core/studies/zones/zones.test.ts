/*
 * Runs the zone studies through `calcBuiltin` on small made-up candles and compares plots, events
 * and boxes with values worked out by hand. One table covers five of the studies with a shared
 * check; the lines of `fibo` and the clock handling of `sessions` have tests of their own.
 */
import { describe, expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import type { Candle } from "../records.ts";
import { candlesOf, type Row, rounded, told } from "../testing.ts";

const _ = null;
const none = (count: number) => new Array<null>(count).fill(_);

/** Fourteen candles of range 2 without a body, a strong one up from them, and the way back. */
const rally: Row[] = [...new Array(14).fill([10, 11, 9, 10]), [10, 15, 10, 15], [15, 15, 11, 12], [12, 12, 8, 8]];
/** Turns three times at 12 and twice at 8; ends at 9. */
const waves: Row[] = Array.from({ length: 24 }, (_value, i) => 12 - Math.abs((i % 8) - 4));
/** A quarter of the average true range of `waves`, in which only the first bar does not move by 1. */
const width = 0.25 * (1 - (13 / 14) ** 10 / 14);

// A case holds the study's id, its inputs, the rows, the expected plots, the events as one string
// of bar and key, and the boxes. Only the plots it names are compared. Boxes need to match just in
// the properties listed, but their number has to be right, so `[{}]` means exactly one box.
test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string, object[]]>([
  [
    // Bar 3 only meets bar 1; bar 4 comes back into the gap, bar 5 through it.
    "fvg",
    { filled: "yes" },
    [
      [1, 2, 1, 2],
      [2, 5, 2, 5],
      [5, 6, 3, 6],
      [6, 6, 5, 5],
      [5, 5, 2.5, 3],
      [3, 3, 2, 2],
    ],
    { bull: [_, _, 2.5, 2.5, 2.5, _], bear: [_, _, _, _, _, 4] },
    "2 new_bull 5 filled_bull 5 new_bear",
    [
      { i1: 1, i2: 5, top: 3, bottom: 2, tone: "up", faded: true },
      { i1: 4, i2: _, top: 5, bottom: 3, tone: "down", text: "FVG" },
    ],
  ],
  // The gap of 4 is 1.93 average ranges wide.
  ["fvg", { min: 1.5 }, [...rally.slice(0, 14), 12, 15], { bull: [...none(15), 13] }, "15 new_bull", [{}]],
  ["fvg", { min: 2 }, [...rally.slice(0, 14), 12, 15], { bull: none(16) }, "", []],
  ["sd", {}, rally, { demand: [...none(14), 11, 11, _] }, "15 touch_demand 16 broken_demand", []],
  [
    "sd",
    {},
    rally.slice(0, 16),
    { demand: [...none(14), 11, 11] },
    "15 touch_demand",
    [{ i1: 11, i2: _, top: 11, bottom: 9, tone: "up", text: "Demand", faded: true }],
  ],
  [
    "pd",
    { look: 5 },
    [1, 2, 3, 4, 5, 3, 5],
    { eq: [_, _, _, _, 3, 3.5, 4] },
    "5 to_discount 6 to_premium",
    [
      { i1: 2, i2: _, top: 5, bottom: 4.05, tone: "down", text: "Premium" },
      { i1: 2, i2: _, top: 3.95, bottom: 3, tone: "up", text: "Discount" },
    ],
  ],
  ["pd", { look: 5 }, [1, 2, 3, 4], { eq: none(4) }, "", []],
  [
    "sr",
    {},
    waves,
    { res: [...none(23), 12], sup: [...none(23), 8] },
    "",
    [
      { i1: 4, i2: _, top: 12 + width / 2, bottom: 12 - width / 2, tone: "down", text: "3x" },
      { i1: 8, i2: _, top: 8 + width / 2, bottom: 8 - width / 2, tone: "up", text: "2x" },
    ],
  ],
  ["sr", { max: 1 }, waves, { sup: none(24) }, "", [{ text: "3x" }]],
  ["sr", {}, waves.slice(0, 19), { res: none(19) }, "", []],
  [
    "fibo",
    {},
    [10, 20, 15, 12, 18],
    { f382: [_, 16.18, 16.18, 16.18, 16.18], f618: [_, 13.82, 13.82, 13.82, 13.82] },
    "2 cross_382_down 3 cross_618_down 4 cross_618_up 4 cross_382_up",
    [],
  ],
  ["fibo", {}, [20, 10, 12], { f382: [_, 13.82, 13.82] }, "", []],
])("%s %j of %j", (id, inputs, rows, plots, events, boxes) => {
  // The extra row at 1000 plays the candle that is still forming. These studies update on closed
  // bars, so it must not show in events or boxes, and its own plot entry is cut off below.
  const result = calcBuiltin(id, candlesOf([...rows, 1000]), inputs)!;
  for (const [key, expected] of Object.entries(plots)) {
    expect(rounded(result.plots[key].slice(0, -1))).toEqual(rounded(expected));
  }
  expect(told(result)).toBe(events);
  // A result without boxes counts as an empty list, as with `fibo`, which draws only lines.
  expect(rounded(result.draw?.boxes ?? [])).toMatchObject(rounded(boxes));
});

test("fibo draws its levels from where the move began", () => {
  // The move runs from 10 at bar 1 up to 20 at bar 2, so 0 % is 20, 100 % is 10, and 61.8 % is 20
  // - 6.18 = 13.82.
  const { hlines = [] } = calcBuiltin("fibo", candlesOf([15, 10, 20, 15, 15]))!.draw!;
  expect(hlines.map(({ v, text }) => `${text} ${Number(v.toFixed(5))}`)).toEqual([
    ...["0% 20", "23.6% 17.64", "38.2% 16.18", "50% 15"],
    ...["61.8% 13.82", "78.6% 12.14", "100% 10"],
  ]);
  // The line starts at bar 1, where the move began, although the plots start at bar 2, where it
  // ended.
  expect(hlines[3]).toEqual({ v: 15, i1: 1, i2: null, tone: 4, text: "50%", dash: 1 });
});

describe("sessions", () => {
  // Shortens each box to its name and its first and last bar, such as `Asia 0-1`.
  const boxes = (candles: Candle[], inputs = {}, env = {}) =>
    calcBuiltin("sessions", candles, inputs, env)!.draw?.boxes?.map(({ text, i1, i2 }) => `${text} ${i1}-${i2}`);

  // Both cases come to an offset of 2 hours: the first takes it from the server, the second by
  // hand, which has to win over the server's -7.
  test.each([
    [{}, { serverOffsetHours: 2 }],
    [{ tz: "manual", off: 2 }, { serverOffsetHours: -7 }],
  ])("the Asian range and the closes that leave it, %j %j", (inputs, env) => {
    // With two hours taken off, Asia begins at bar 2 and London at bar 9. The last row is still
    // forming, so London's box ends at bar 12.
    const rows = [9, 9, 5, 6, 5, 4, 5, 5, 5, 7, 8, 3, 9, 9];
    const { plots, events, draw } = calcBuiltin("sessions", candlesOf(rows), inputs, env)!;
    expect(plots.high.slice(0, 12)).toEqual([_, _, 5, 6, 6, 6, 6, 6, 6, 7, 8, 8]);
    expect(plots.low.slice(0, 12)).toEqual([_, _, 5, 5, 5, 4, 4, 4, 4, 7, 7, 3]);
    // Bar 10 closes at 8, also above the Asian high of 6, but bar 9 has already used up that day's
    // break upwards.
    expect(events).toEqual([
      { i: 9, key: "break_asia_high" },
      { i: 11, key: "break_asia_low" },
    ]);
    expect(draw!.boxes).toEqual([
      { i1: 2, i2: 8, top: 6, bottom: 4, tone: 2, text: "Asia" },
      { i1: 9, i2: 12, top: 9, bottom: 3, tone: 0, text: "London" },
    ]);
  });

  const fourHours = candlesOf([1, 2, 3, 4, 5, 6, 7, 8], 240);

  test("London and New York overlap, and the plots follow New York", () => {
    expect(boxes(fourHours)).toEqual(["Asia 0-1", "London 2-3", "New York 3-5", "Asia 6-6"]);
    expect(boxes(fourHours, { days: 1 })).toEqual(["Asia 6-6"]);
    // Bar 3 lies in both sessions: London's low is 3 there and New York's 4, so the 4 shows whose
    // range the plot takes.
    expect(calcBuiltin("sessions", fourHours)!.plots.low).toEqual([1, 1, 3, 4, 4, 4, 7, 7]);
  });

  test("stay on the chart over a weekend, and off charts of whole days", () => {
    // Moves two bars a week on. Of the last two gaps between closed bars one is then a week and
    // the other four hours, and the short one is enough to keep the boxes.
    const monday = candlesOf([7, 8], 240).map((bar) => ({ ...bar, time: bar.time.replace("01-01", "01-08") }));
    expect(boxes([...fourHours.slice(0, 6), ...monday])).toHaveLength(4);
    // Bars of 1440 minutes have no gap shorter than a day, so the plots stay null.
    expect(calcBuiltin("sessions", candlesOf([1, 2, 3, 4], 1440))!.plots.high).toEqual([_, _, _, _]);
  });
});
