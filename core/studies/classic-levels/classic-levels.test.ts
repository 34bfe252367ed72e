/*
 * Checks pivots and fractals through `calcBuiltin` on small hand-made candles, whose levels can be
 * worked out on paper. Besides the values, the tests fix the timing: where lines and plots begin,
 * on which bar an event is told, and in what order events share a bar.
 */
import { expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { candlesOf, realistic, told } from "../testing.ts";
import { pivotLevels } from "./pivot-levels.ts";

/** Two days of four bars; the first one opens at 104, reaches 110 and 100, and closes at 108. */
const days = candlesOf(
  [
    [104, 110, 102, 105],
    [105, 106, 103, 104],
    [104, 107, 100, 107],
    [107, 109, 105, 108],
    [109, 109, 109, 109],
    [109, 109, 104, 105],
    [105, 114, 105, 113],
    [113, 113, 100, 101],
  ],
  360,
);

// The first day's range is 10 and its typical price 318 / 3 = 106, so the classic R1 is 2 * 106 -
// 100 = 112. Woodie takes the second day's opening at 109 instead: (110 + 100 + 218) / 4 = 107.
test.each([
  ["classic", { P: 106, R1: 112, S1: 102, R2: 116, S2: 96, R3: 122, S3: 92 }],
  ["fibonacci", { P: 106, R1: 109.82, S1: 102.18, R2: 112.18, S2: 99.82, R3: 116, S3: 96 }],
  ["camarilla", { P: 106, R1: 108.916667, S1: 107.083333, R2: 109.833333, S2: 106.166667, R3: 110.75, S3: 105.25 }],
  ["woodie", { P: 107, R1: 114, S1: 104, R2: 117, S2: 97, R3: 124, S3: 94 }],
  ["demark", { P: 107, R1: 114, S1: 104 }],
])("pivots %s", (kind, levels) => {
  const { plots, draw } = calcBuiltin("pivots", days, { kind })!;
  const lines = draw!.hlines!.map(({ text, v }) => [text, Number(v.toFixed(6))]);
  // This compares the order too, and it shows that DeMark has three lines and no empty ones.
  expect(lines).toEqual(Object.entries(levels));
  // The lines reach from the day's first bar to the right edge; the plots begin a bar later.
  expect(draw!.hlines!.every(({ i1, i2 }) => i1 === 4 && i2 === null)).toBe(true);
  for (const [key, plot] of Object.entries(plots)) {
    // A level that the kind lacks has no line, so its plot must be null on every bar.
    const level = draw!.hlines!.find(({ text }) => text === key.toUpperCase())?.v ?? null;
    expect(plot).toEqual([null, null, null, null, null, level, level, level]);
  }
});

test("pivots tell R1 and S1 before P on one bar", () => {
  // The close goes from 105 to 113 on bar 6, over both P at 106 and R1 at 112, then to 101 on bar
  // 7, under P and S1 at 102.
  expect(told(calcBuiltin("pivots", days)!)).toBe("6 above_r1 6 above_p 7 below_s1 7 below_p");
});

// An opening at 109 lies above the close, so the low counts twice: 418 / 4 = 104.5. At 108 both
// are equal and the close counts twice: 426 / 4 = 106.5.
test.each([
  [109, { p: 104.5, r1: 109, s1: 99 }],
  [108, { p: 106.5, r1: 113, s1: 103 }],
])("DeMark's levels after an opening at %d", (open, levels) => {
  expect(pivotLevels("demark", { open, high: 110, low: 100, close: 108 }, 0)).toMatchObject(levels);
});

// Two bars a day from Monday, 1 January 2024 on.
test.each([
  ["day", 2],
  ["week", 14],
  ["month", 62],
])("pivots by %s begin with the second one", (per, start) => {
  // Bars of 720 minutes make two a day, so January fills 62. Two bars are added because the new
  // period's first one stays without levels in the plots.
  const candles = candlesOf(
    realistic(start + 2).map(({ open, high, low, close }) => [open, high, low, close]),
    720,
  );
  const { plots, draw } = calcBuiltin("pivots", candles, { per })!;
  expect(plots.p.findIndex((value) => value !== null)).toBe(start + 1);
  expect(draw!.hlines![0].i1).toBe(start);
  // With the first period alone there is nothing before it to take levels from.
  const first = calcBuiltin("pivots", candles.slice(0, start), { per })!;
  expect(first).toMatchObject({ events: [], draw: { hlines: [] } });
  expect(first.plots.p.every((value) => value === null)).toBe(true);
});

// Each pair is a bar's high and low. The marks carry the index of the bar that stands out, the
// events that of the second bar after it, when it is confirmed.
test.each<[string, [number, number][], string, string]>([
  [
    "one bar both ways",
    [
      [5, 3],
      [5, 3],
      [6, 2],
      [5, 3],
      [5, 3],
    ],
    "2 high 2 low",
    "4 up_fractal 4 down_fractal",
  ],
  [
    "equals after it",
    [
      [5, 3],
      [5, 3],
      [6, 2],
      [6, 2],
      [6, 2],
    ],
    "2 high 2 low",
    "4 up_fractal 4 down_fractal",
  ],
  [
    "an equal before it",
    [
      [6, 2],
      [5, 3],
      [6, 2],
      [5, 3],
      [5, 3],
    ],
    "",
    "",
  ],
  [
    "not confirmed yet",
    [
      [5, 3],
      [5, 3],
      [6, 2],
      [5, 3],
    ],
    "",
    "",
  ],
  [
    "a low, then a high",
    [
      [9, 8],
      [9, 7],
      [9, 6],
      [10, 7],
      [11, 8],
      [10, 8],
      [9, 8],
    ],
    "2 low 4 high",
    "4 down_fractal 6 up_fractal",
  ],
])("fractals: %s", (_, ranges, marks, events) => {
  const candles = candlesOf(ranges.map(([high, low]) => [low, high, low, high]));
  const result = calcBuiltin("fractals", candles)!;
  expect(result.draw!.marks!.map(({ i, dir }) => `${i} ${dir < 0 ? "high" : "low"}`).join(" ")).toBe(marks);
  for (const { i, v, dir } of result.draw!.marks!) {
    expect(v).toBe(dir < 0 ? candles[i].high : candles[i].low);
    expect(result.plots[dir < 0 ? "up" : "down"][i]).toBe(v);
  }
  expect(told(result)).toBe(events);
});
