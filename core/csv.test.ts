/*
 * Pins the exact text of a single cell, by a table of values, and the layout of a whole file.
 */
import { expect, test } from "vitest";
import { csvCell, csvOf } from "./csv.ts";

test.each([
  [-12.5, "-12.5"],
  [0, "0"],
  [undefined, ""],
  ["plain", "plain"],
  ['a "b", c\nd', '"a ""b"", c\nd"'],
  ["=1+1", "'=1+1"],
  ["+62", "'+62"],
  ["-12.5", "'-12.5"],
  ["@SUM(A1)", "'@SUM(A1)"],
  ["\t=1", "'\t'=1"],
  ["a\t=1", "a\t'=1"],
  ["a;=1", `"a;'=1"`],
  ["a\n@b", `"a\n'@b"`],
  ['a;"=1', `"a;""'=1"`],
  ["a; b - c", '"a; b - c"'],
  ['=HYPERLINK("x")', `"'=HYPERLINK(""x"")"`],
])("the cell %j is written %j", (value, text) => expect(csvCell(value)).toBe(text));

test("a header, then a line a record", () => {
  // Cells follow the column list, not the order of keys; without a `b`, the second line begins
  // with a comma.
  expect(csvOf(["b", "a"], [{ a: 1, b: "x" }, { a: 2 }])).toBe("b,a\nx,1\n,2\n");
});
