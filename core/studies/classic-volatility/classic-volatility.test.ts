import { expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import { candlesOf, type Row, rounded, told } from "../testing.ts";

const _ = null;
/** Open, high, low, close and tick volume: up, sideways, then down and back. */
const bars: Row[] = [
  [10, 12, 9, 11, 100],
  [11, 14, 11, 13, 200],
  [13, 15, 12, 13, 50],
  [13, 14, 9, 10, 300],
  [10, 13, 9, 12, 100],
];

test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string]>([
  // True ranges 3, 3, 3, 5, 4; their averages 3, 3, 4, 4. The basis is 12, 12.667, 10.889, 11.630.
  [
    "keltner",
    { n: 2, atr: 2, mult: 0.5 },
    bars,
    {
      upper: [_, 13.5, 38 / 3 + 1.5, 98 / 9 + 2, 314 / 27 + 2],
      basis: [_, 12, 38 / 3, 98 / 9, 314 / 27],
      lower: [_, 10.5, 38 / 3 - 1.5, 98 / 9 - 2, 314 / 27 - 2],
    },
    "",
  ],
  ["keltner", { n: 1, atr: 3 }, [5, 5, 5, 6], { upper: [_, _, 5, 6 + 2 / 3], basis: [5, 5, 5, 6] }, ""],
  // A close that rests on both bands leaves them on the last bar.
  [
    "keltner",
    { n: 3, atr: 3, mult: 0.1 },
    [5, 5, 5, 8],
    { upper: [_, _, 5, 6.6], lower: [_, _, 5, 6.4] },
    "3 break_up",
  ],
  [
    "donchian",
    { n: 2 },
    bars,
    { upper: [_, 14, 15, 15, 14], mid: [_, 11.5, 13, 12, 11.5], lower: [_, 9, 11, 9, 9] },
    "2 new_high 3 new_low",
  ],
  // Equal to the band before is no new high; a bar may reach beyond both sides; a run tells every bar.
  [
    "donchian",
    { n: 1 },
    [
      [5, 6, 4, 5],
      [5, 6, 4, 5],
      [5, 7, 3, 5],
      [5, 8, 3, 5],
    ],
    { upper: [6, 6, 7, 8], lower: [4, 4, 3, 3] },
    "2 new_high 2 new_low 3 new_high",
  ],
  [
    "envelopes",
    { n: 2, dev: 10 },
    [10, 10, 20, 5],
    { upper: [_, 11, 16.5, 13.75], lower: [_, 9, 13.5, 11.25] },
    "2 break_up 3 break_down",
  ],
  ["envelopes", { n: 2, dev: 50, src: "high" }, bars.slice(0, 2), { upper: [_, 19.5], lower: [_, 6.5] }, ""],
  ["stddev", { n: 4 }, [1, 3, 5, 7, 7], { sd: [_, _, _, Math.sqrt(5), Math.sqrt(2.75)] }, ""],
  ["stddev", { n: 1 }, [1, 3], { sd: [0, 0] }, ""],
  [
    "obv",
    { signal: 2 },
    bars,
    { obv: [0, 200, 200, -100, 0], signal: [_, 100, 200, 50, -50] },
    "3 bear_cross 4 bull_cross",
  ],
  // Typical prices 10.667, 12.667, 13.333, 11, 11.333.
  ["mfi", { n: 2 }, bars, { mfi: [_, _, 100, (100 * 2000) / 11_900, (100 * 3400) / 13_300] }, "3 oversold"],
  ["mfi", { n: 2 }, [9, 8, 7, 7, 7, 8, 9], { mfi: [_, _, 0, 0, 50, 100, 100] }, "5 overbought"],
  ["force", { n: 2 }, bars, { force: [_, _, 200, -450, -350] }, "3 zero_down"],
  ["force", { n: 2 }, [5.1, 5.1, 5.1, 5.2], { force: [_, _, 0, 5] }, "3 zero_up"],
])("%s %j of %j", (id, inputs, rows, plots, events) => {
  const result = calcBuiltin(id, candlesOf(rows), inputs)!;
  expect(rounded(result.plots)).toMatchObject(rounded(plots));
  expect(told(result)).toBe(events);
});
