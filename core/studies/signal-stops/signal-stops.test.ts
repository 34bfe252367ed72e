/*
 * Runs the signal-stop studies over a handful of hand-made bars and compares all that comes out.
 * Each row of the table goes through calcBuiltin, and its plots, its events told as one string and
 * its marks written as text must match exactly. A second test looks only at the tone that each
 * line takes bar by bar.
 */
import { expect, test } from "vitest";
import { calcBuiltin } from "../catalogue.ts";
import type { StudyMark } from "../records.ts";
import { candlesOf, type Row, told } from "../testing.ts";

/**
 * Stands for a bar on which a line has no value, which keeps the expected lists narrow.
 */
const _ = null;
/** A bar that reaches 1 beyond its close on both sides. */
const around = (close: number) => [close, close + 1, close - 1, close];
/**
 * A mark with a positive dir is told as under the bar, any other as over it. The trim takes off
 * the space left at the end when a mark has no text, as in "4 over 3 down".
 */
const marked = ({ i, v, dir, tone, text = "" }: StudyMark) =>
  `${i} ${dir > 0 ? "under" : "over"} ${v} ${tone} ${text}`.trim();

test.each<[string, Record<string, unknown>, Row[], Record<string, (number | null)[]>, string, string[]]>([
  [
    // A close on the stop counts as below it.
    "atrts",
    { n: 1 },
    [
      [10, 11, 9, 10],
      [10, 12, 10, 12],
      [12, 12, 10, 10],
      [10, 10, 9, 9],
      [9, 13, 9, 13],
    ],
    { stop: [8, 10, 12, 10, 9] },
    "2 sell 4 buy",
    ["2 over 12 down Sell", "4 under 9 up Buy"],
  ],
  [
    // On a turn the line goes on from where it was.
    "halftrend",
    { amp: 1 },
    [5, 4, 6, 7, 3, 2, 4],
    { ht: [_, 5, 6, 7, 7, 2, 2] },
    "4 flip_down 6 flip_up",
    ["4 over 3 down", "6 under 4 up"],
  ],
  [
    // Leaving the channel for the first time is no turn.
    "ssl",
    { n: 2 },
    [5, 5, 9, 8, 2, 8].map(around),
    { up: [_, 6, 8, 9.5, 4, 6], down: [_, 4, 6, 7.5, 6, 4] },
    "4 cross_down 5 cross_up",
    [],
  ],
  [
    "chandelier",
    { n: 1, mult: 1 },
    [
      [10, 11, 9, 10],
      [10, 10, 8, 9],
      [9, 9, 6, 7],
      [7, 12, 7, 11],
    ],
    { long: [9, 9, _, 7], short: [_, _, 9, _] },
    "2 sell 3 buy",
    ["2 over 9 down Sell", "3 under 7 up Buy"],
  ],
  ["chandelier", { n: 1, mult: 1, ext: "close" }, [[10, 12, 9, 10]], { long: [7], short: [_] }, "", []],
])("%s %j of %j", (id, inputs, rows, plots, events, marks) => {
  const result = calcBuiltin(id, candlesOf(rows), inputs)!;
  expect(result.plots).toEqual(plots);
  expect(told(result)).toBe(events);
  // A study that draws no marks at all counts the same as one with an empty list.
  expect((result.draw!.marks ?? []).map(marked)).toEqual(marks);
});

test("lines take the colour of their side", () => {
  // Both n and amp are passed whichever study is asked for, so that one helper serves all three.
  const tones = (id: string, rows: number[]) => calcBuiltin(id, candlesOf(rows), { n: 1, amp: 1 })!.draw!.lineTones;
  expect(tones("atrts", [5, 6, 1])).toEqual({ stop: ["down", "up", "down"] });
  expect(tones("halftrend", [5, 6, 1])).toEqual({ ht: [_, "up", "down"] });
  expect(tones("chandelier", [5, 6, 1])).toEqual({ long: ["up", "up", _], short: [_, _, "down"] });
});
