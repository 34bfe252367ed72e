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
  expect(wantsOlderBars([drawing], { bars: 500, oldest: bar(0), barSeconds: 3600 })).toBe(wanted);
});

test("for a line from very far, bars are wanted until they hold a weekend", () => {
  const far = [
    [-900, 100],
    [20, 110],
  ];
  const wanted = (kind: "ray" | "avwap", bars: number) =>
    wantsOlderBars([sketch(kind, far)], { bars, oldest: bar(0), barSeconds: 60 });
  expect([wanted("ray", 500), wanted("ray", 7000), wanted("ray", 8000), wanted("avwap", 500)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
});
