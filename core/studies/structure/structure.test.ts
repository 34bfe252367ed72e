import { expect, test } from "vitest";
import { Bars } from "../bars.ts";
import { calcBuiltin } from "../catalogue.ts";
import type { StudyDraw } from "../records.ts";
import { candlesOf, type Row, told } from "../testing.ts";
import { swingsOf } from "./swings.ts";

const _ = null;

/** The study after these bars have closed; what the forming one does is of no account. */
const afterClose = (id: string, inputs: Record<string, unknown>, rows: Row[]) =>
  calcBuiltin(id, candlesOf([...rows, 1000]), inputs)!;

const drawn = ({ hlines = [], marks = [], boxes = [] }: StudyDraw) => [
  ...hlines.map(({ i1, i2, v, text = "" }) => `${i1}-${i2 ?? ""} ${v} ${text}`.trim()),
  ...boxes.map(({ i1, i2, top, bottom, text }) => `${i1}-${i2 ?? ""} ${bottom}-${top} ${text}`),
  ...marks.map(({ i, v, dir, text }) => `${i} ${dir > 0 ? "under" : "over"} ${v} ${text}`),
];

test.each<[string, Row[], number, string]>([
  ["the first of equal ones counts", [1, 3, 3, 1, 2], 1, "1 high 3 low"],
  ["an outside bar is both, its high first", [5, [5, 9, 1, 5], 5], 1, "1 high 1 low"],
  ["a neighbour at the end of the wing counts", [4, 1, 3, 1, 1], 2, ""],
  ["too few bars", [1, 3, 1, 1], 2, ""],
])("swings: %s", (_name, rows, wing, expected) => {
  const swings = swingsOf(new Bars(candlesOf(rows)), wing);
  expect(swings.map(({ i, high }) => `${i} ${high ? "high" : "low"}`).join(" ")).toBe(expected);
});

/** A high of 14 on bar 1, a falling candle from 13 to 11, and the close beyond 14 that makes it an order block. */
const block: Row[] = [
  [10, 11, 9, 10],
  [10, 14, 10, 13],
  [13, 13, 11, 12],
  [12, 16, 12, 15],
];
/** An average true range of about 2, and no swings. */
const quiet: Row[] = new Array(14).fill([10, 11, 9, 10]);
const twoHighs: Row[] = [...quiet, [10, 13, 9, 10], [10, 11, 9, 10], [10, 13.2, 9, 10], [10, 11, 9, 10]];

test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string, string[]]>([
  [
    // The close of 5 breaks the 4 on the very bar that first knows of it.
    "ms",
    { wing: 1 },
    [2, 4, 3, 5, 6, 4, 2, 7, 8, 7, 9],
    { res: [_, _, _, _, _, _, 6, _, _, _, _], sup: [_, _, _, _, 3, 3, _, _, 2, 2, 2] },
    "3 bos_up 6 choch_down 7 choch_up 10 bos_up",
    [
      ...["1-3 4 BOS", "2-6 3 CHoCH", "4-7 6 CHoCH", "8-10 8 BOS"],
      ...["4 over 6 HH", "6 under 2 LL", "8 over 8 HH", "9 under 7 HL"],
    ],
  ],
  // A lower high takes the place of the older one; a close on it breaks nothing.
  ["ms", { wing: 1, labels: "no" }, [1, 9, 2, 5, 2, 5], { res: [_, _, _, 9, 9, 5] }, "", []],
  [
    "ob",
    { wing: 1, broken: "yes" },
    [...block, [15, 17, 14, 16], [16, 16, 13, 15], [15, 15, 12, 14], [14, 14, 9, 10]],
    { bull: [_, _, _, 13, 13, 13, 13, _] },
    "5 retest_bull 7 broken_bull",
    ["2-7 11-13 OB"],
  ],
  ["ob", { wing: 1 }, block, { bull: [_, _, _, 13] }, "", ["2- 11-13 Bull OB"]],
  ["ob", { wing: 1 }, [...block, [15, 15, 9, 10]], { bull: [_, _, _, 13, _] }, "4 broken_bull", []],
  // A break, but no falling candle before it.
  ["ob", { wing: 1 }, [2, 4, 3, 5], { bull: [_, _, _, _] }, "", []],
  [
    // Bar 4 sweeps both sides. Bar 6 closes on the level: spent without a sweep, and bar 7 finds none.
    "sweep",
    { wing: 1 },
    [4, 6, 2, 4, [4, 7, 1, 4], 4, [4, 8, 4, 7], [7, 8, 3, 5]],
    { level: [_, _, _, _, 2, _, _, _] },
    "4 sweep_high 4 sweep_low",
    ["1-4 6", "2-4 2", "4 over 7 Sweep", "4 under 1 Sweep"],
  ],
  [
    "eqhl",
    { wing: 1 },
    [1, 5, 2, 5, 3, 5, 4, 6],
    { eqh: [_, _, _, _, 5, 5, 5, _] },
    "7 eqh_taken 7 eqh_taken",
    ["3-7 5 EQH", "1-7 5 EQH"],
  ],
  // The market went higher between them.
  ["eqhl", { wing: 1 }, [1, 5, 2, 7, 3, 5, 4], { eqh: [_, _, _, _, _, _, _] }, "", []],
  ["eqhl", { wing: 1, tol: 0.1 }, twoHighs, { eqh: [...new Array(17).fill(_), 13.2] }, "", ["14- 13.2 EQH"]],
  ["eqhl", { wing: 1, tol: 0.08 }, twoHighs, { eqh: new Array(18).fill(_) }, "", []],
  [
    "srbreak",
    { wing: 2 },
    [1, 2, 6, 3, 2, 5, 3, 4, 7, 2, 1],
    { res: [_, _, _, _, _, 6, 6, 6, _, _, _], sup: [_, _, _, _, _, _, _, 2, 2, 2, _] },
    "8 break_up 8 break_up 10 break_down",
    ["5-8 5", "2-8 6", "4-10 2", "8 under 7 B", "8 under 7 B", "10 over 1 B"],
  ],
  ["srbreak", { wing: 2, max: 1 }, [1, 2, 6, 3, 2, 5, 3, 4, 4], {}, "", ["5- 5 R", "4- 2 S"]],
])("%s %j of %j", (id, inputs, rows, plots, events, draw) => {
  const result = afterClose(id, inputs, rows);
  for (const [key, expected] of Object.entries(plots)) expect(result.plots[key].slice(0, -1)).toEqual(expected);
  expect(told(result)).toBe(events);
  expect(drawn(result.draw!)).toEqual(draw);
});
