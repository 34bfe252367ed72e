/*
 * Checks when a drawing calls for bars older than the loaded ones, by its kind, its reach and the
 * number of bars it would take.
 */
import { expect, test } from "vitest";
import { bar, sketch } from "../../drawings/testing.ts";
import { wantsOlderBars } from "./use-drawn-history.ts";

test.each([
  [
    "a line that comes in from before the oldest bar",
    sketch("trend", [
      [-90, 100],
      [20, 110],
    ]),
    true,
  ],
  [
    "one that is over by then",
    sketch("trend", [
      [-90, 100],
      [-20, 110],
    ]),
    false,
  ],
  [
    "a ray from there",
    sketch("ray", [
      [-90, 100],
      [-20, 110],
    ]),
    true,
  ],
  ["a VWAP from there", sketch("avwap", [[-90, 100]]), true],
  ["a VWAP that would need too many bars", sketch("avwap", [[-90_000, 100]]), false],
  [
    "a line from as far",
    sketch("ray", [
      [-90_000, 100],
      [20, 110],
    ]),
    false,
  ],
  [
    "levels, which are right without the bars",
    sketch("fib", [
      [-90, 100],
      [20, 110],
    ]),
    false,
  ],
  [
    "a line among the bars",
    sketch("trend", [
      [0, 100],
      [20, 110],
    ]),
    false,
  ],
])("whether history is wanted for %s", (_, drawing, wanted) => {
  // A start 90 hourly bars early counts as about 64 missing, as 5/7 of the time is open: 564 in
  // all, under the limit of 10,000. From 90,000 it is about 64,286, too many.
  expect(wantsOlderBars([drawing], { bars: 500, oldest: bar(0), barSeconds: 3600 })).toBe(wanted);
});
