/*
 * Feeds strings to a fresh TypedLine, one `type` call per item, and reads `hasWords` after the
 * last of them. A row's last value says whether text should still count as standing unsent.
 */
import { expect, test } from "vitest";
import { TypedLine } from "./typed-line.ts";

const BACK = "\x7f";

// Arrows to the left mark the cursor as moved, so the three backspaces after them take nothing and
// "Buy" still counts.
test.each<[string, string[], boolean]>([
  ["a request without its Enter", [..."Close all"], true],
  ["one that was sent", ["Close all", "\r"], false],
  ["one that was deleted, key by key", [..."Buy 🙂", ...BACK.repeat(5)], false],
  ["what a backspace left", ["Buy gold", BACK.repeat(4)], true],
  ["one that was cleared", ["Buy gold", "\x1b[D", "\x15"], false],
  ["one that was given up", ["Buy gold", "\x03"], false],
  ["what backspaces didn't reach", ["Buy", "\x1b[D\x1b[D\x1b[D", BACK.repeat(3)], true],
  ["a second line", ["Close all\\", "\r"], true],
  ["a pasted text, with its line ends", ["\x1b[200~Close\rall\r\x1b[201~"], true],
  ["an earlier line that was brought back", ["\x1b[A"], true],
  ["answers by one key, and a turn of the wheel", ["1", "1", "2", "\x1b[<64;10;5M"], false],
])("%s", (_, keys, stands) => {
  const line = new TypedLine();
  for (const typed of keys) line.type(typed);
  expect(line.hasWords).toBe(stands);
});
