/*
 * Runs `undoneMoves` on one stop level at a time, given as it was before, is now and would become.
 */
import { expect, test } from "vitest";
import type { SlipPreview } from "./preview.ts";
import { undoneMoves } from "./undone-moves.ts";

// From 4800 by 4822 to 4812 turns back, so it is reported; by 4805 it goes on the same way.
test.each<[string, number, number, number, boolean]>([
  ["a stop that was tightened meanwhile and would be loosened again", 4800, 4822, 4812, true],
  ["a stop that has trailed, and goes further", 4800, 4805, 4812, false],
  ["a stop that nobody has moved", 4800, 4800, 4812, false],
  ["a stop that is there already", 4800, 4812, 4812, false],
  ["a stop of a sell that has trailed, and would be removed", 4800, 4790, 0, true],
  ["a level that was removed meanwhile", 4850, 0, 4860, true],
  ["a level that was set meanwhile", 0, 4850, 4860, true],
])("%s", (_, before, now, to, isUndone) => {
  // `before` names only `sl`, so `tp` is not looked at.
  const preview = { sl: { from: now, to }, tp: { from: 1, to: 1, stays: true } } as unknown as SlipPreview;
  expect(undoneMoves(preview, { sl: before })).toEqual(isUndone ? [{ name: "sl", from: before, to: now }] : []);
});
