/*
 * Checks the functions that a script can call, and the record they draw into, on four candles
 * small enough to work out by hand. Each test calls `given` for fresh names and a fresh record, so
 * nothing drawn in one is seen by another. The table covers the series and their gaps; the other
 * tests cover the true range, inputs, limits and refusals.
 */
import { expect, test } from "vitest";
import { readResult } from "../read-result.ts";
import { scriptNames } from "./script-names.ts";

function given(inputs: Record<string, number> = {}) {
  const close = [10, 12, 11, 15];
  const candles = { open: close, close, high: [11, 13, 12, 16], low: [9, 11, 8, 14], volume: close, time: close };
  return scriptNames({ ...candles, inputs, texts: { values: "{what}?", plots: "full", bg: "bg?", table: "table?" } });
}

const _ = null;

// In the second row the figures are 1, 3, 5 and 9, so their means over 2 are 2, 4 and 7, put back
// at the places of 3, 5 and 9. A period that is no number counts as 1, which gives the values
// back.
test.each([
  ["sma", [1, 2, 3, 4], 2, [_, 1.5, 2.5, 3.5]],
  ["sma", [_, 1, _, 3, "x", 5, 9], 2, [_, _, _, 2, _, 4, 7]],
  ["sma", [1, 2], "many", [1, 2]],
  ["stdev", [1, _, 3, Number.NaN, 9], 2, [_, _, 1, _, 3]],
  ["ema", [1, 2, 3, _, 6], 3, [_, _, 2, 2, 4]],
  ["rsi", [1, 2, 3, 2], 2, [_, _, 100, 50]],
  ["rsi", [5, 5, 5], 2, [_, _, 50]],
  ["highest", [3, 1, _, _, 2, 5], 2, [3, 3, 1, _, 2, 5]],
  ["lowest", [3, 1, 4, 5, 2], 3, [3, 1, 1, 1, 2]],
] as const)("%s of %j over %s", (name, values, n, expected) => {
  expect(given().names[name](values, n)).toEqual(expected);
});

// The second candle's range is 13 - 10 = 3, as the close before lies under its low of 11. The next
// two are 4 and 5, so the means over 2 are 3.5 and 4.5.
test("the true range reaches to the close before it", () => {
  expect(given().names.atr(2)).toEqual([_, _, 3.5, 4.5]);
});

// On a plain object "constructor" finds an inherited function, which must not pass for the user's
// number.
test("an input is listed once, and gives the user's number or its own", () => {
  const { names, out } = given({ a: 5 });
  expect([names.input("a", 1), names.input("a", 2), names.input("constructor", "x")]).toEqual([5, 5, 0]);
  expect(out.inputs).toEqual([
    { label: "a", def: 1 },
    { label: "constructor", def: 0 },
  ]);
});

test("what is drawn is cut to its limits, and then passes the window's check", () => {
  const { names, out } = given();
  names.plot("", [1, "2"], { color: 9, width: 0, style: "hist" });
  names.bg([2.4, "x", 7, 1, 1]);
  names.table(Array.from({ length: 10 }, () => [1.23456789, null, "x".repeat(50), 4, 5, 6]));
  for (let i = 0; i < 300; i++) {
    names.level(i);
    names.label(i + 0.4, 1, "y".repeat(50));
    names.box(i, 1, i, 2, null);
    names.input(i, i);
  }
  expect(out.plots).toEqual([{ label: "Plot 1", kind: "hist", color: 4, width: 1, values: [1, _, _, _] }]);
  expect(out.bg).toEqual([2, _, 4, 1]);
  expect(out.table).toEqual(Array(8).fill(["1.23457", "", "x".repeat(30), "4"]));
  expect([out.levels, out.labels, out.boxes, out.inputs].map((list) => list.length)).toEqual([10, 200, 100, 12]);
  // Of 300 marks the newest stay: labels from 100 on, boxes from 200 on.
  expect([out.labels[0].i, out.labels.at(-1)!.i, out.boxes[0].i1, out.boxes.at(-1)!.i1]).toEqual([100, 299, 200, 299]);
  expect(readResult({ ok: true, out }, 4)).toEqual({ ok: true, out });
  expect(readResult({ ok: true, out: { ...out, bg: [0, 0, 0, "red"] } }, 4)).toBeUndefined();
});

test("what is no array is refused by the name of the call", () => {
  const { names } = given();
  // As a plain replacement text "$&" would turn into the matched "{what}"; the message must show
  // it as written.
  expect(() => names.plot("$&", 5)).toThrow('plot("$&")?');
  expect(() => names.sma(20, 5)).toThrow("sma?");
  expect(() => names.table("x")).toThrow("table?");
});
