/*
 * Feeds typeKey whole sequences of keys and checks the text left over and the timeframe chosen.
 */
import { expect, test } from "vitest";
import { typeKey } from "./typing.ts";

test.each([
  ["4 h Enter", "", "H4"],
  ["1 D Enter", "", "D1"],
  ["1 4 4 0 Enter", "1440", undefined],
  ["d", "", undefined],
  ["1 x ArrowLeft 5", "15", undefined],
  ["1 0 0 0 0 t s", "10000T", undefined],
  ["1 5 Backspace Backspace h", "", undefined],
  ["1 5 Escape", "", undefined],
  ["0 . 0 3 Enter", "0.03", undefined],
])("the keys %s leave %j and choose %s", (keys, text, chosen) => {
  // Only the text is handed on from key to key, so `chosen` can come from the last key alone.
  const last = keys.split(" ").reduce((typed, key) => typeKey(typed.text, key), typeKey("", ""));
  expect([last.text, last.chosen]).toEqual([text, chosen]);
});
