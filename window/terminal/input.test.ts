/*
 * Pins down the rules of `input.ts` for keys, wheel turns and texts set by an AI, with plain
 * objects in place of browser events.
 */
import { expect, test } from "vitest";
import { keyGoesTo, lineCounter, wheelReports, withoutKeys } from "./input.ts";

test.each([
  ["c", "", "program"],
  ["c", "selected", "copy"],
  ["C", "shift", "copy"],
  ["c", "selected alt", "program"],
  ["c", "selected mac", "program"],
  ["v", "", "window"],
  ["v", "mac", "program"],
  ["`", "mac", "window"],
  ["l", "selected", "program"],
])("Ctrl+%s (%s) goes to the %s", (key, how, goesTo) => {
  // The words in `how` are switches: each one found in it sets a modifier, the platform or the
  // selection.
  const held = { ctrlKey: true, shiftKey: how.includes("shift"), altKey: how.includes("alt"), metaKey: false };
  const press = { type: "keydown", key, code: key === "`" ? "Backquote" : "", ...held };
  expect(keyGoesTo(press, how.includes("mac"), how.includes("selected"))).toBe(goesTo);
});

test("the wheel's fractions add up until it turns round, and a fast one reports thirty steps", () => {
  // 0.75 + 0.75 gives 1 and leaves 0.5, which the turn to -0.75 discards; -0.75 - 0.5 then gives
  // -1. `toEqual` tells -0 from 0, hence the odd third value.
  expect([0.75, 0.75, -0.75, -0.5, 2].map(lineCounter())).toEqual([0, 1, -0, -1, 2]);
  expect(wheelReports(-2, 3, 4)).toBe("\x1b[<64;3;4M\x1b[<64;3;4M");
  expect(wheelReports(500, 1, 1)).toBe("\x1b[<65;1;1M".repeat(30));
});

test("a text that an AI sets presses no key", () => {
  // The pair \r\n becomes one space, every other control character or separator one each. Of an
  // escape sequence only the harmless rest, "[A", stays.
  expect(withoutKeys("a\r\nb\rc\nd\x1b[A\x0f\x85\u2028é")).toBe("a b c d [A   é");
});
