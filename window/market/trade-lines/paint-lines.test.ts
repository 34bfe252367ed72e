/*
 * Checks where labels are placed and how lines are styled, without a canvas: text is measured by
 * its number of characters, and prices become heights by a plain subtraction. The expected
 * positions therefore follow from the constants of the placing code and change with them.
 */
import { expect, test } from "vitest";
import { lineStyle, type TradeLook } from "./line-style.ts";
import { placeLabels } from "./place-labels.ts";
import type { TradeLine } from "./trade-line.ts";

/**
 * The label is 100 characters long, which makes it 100 px wide wherever a character counts as one
 * pixel. The id comes from kind and price, so two lines alike in both share it.
 */
const line = (kind: TradeLine["kind"], price: number, more: Partial<TradeLine> = {}): TradeLine => ({
  id: `${kind}${price}`,
  kind,
  price,
  label: "x".repeat(100),
  ...more,
});

const wide = { label: "x".repeat(490) };
const own = line("pending", 200, { own: true, ...wide });

// Expected are side, x and y. On a plot 1000 wide the right edge for text is 992; a second label
// at nearly the same height moves left by the first one's width and a gap of 12, to 880. With 490
// px of text it would reach 120 + 490 = 610 px into the plot, over the 600 allowed to a stop, and
// is dropped.
test.each<[string, TradeLine[], string[], TradeLook["labelSide"]?]>([
  ["stops stand side by side", [line("sl", 200), line("tp", 205)], ["right 992 191", "right 880 186"]],
  ["but not beyond 60 % of the plot", [line("sl", 200), line("sl", 205, wide)], ["right 992 191"]],
  [
    "so do entries, and an entry and a stop",
    [line("tp", 210), line("entry", 200), line("pending", 205)],
    ["right 992 181", "right 880 191", "right 768 186"],
  ],
  [
    "an own order beyond 60 %, or else under its line",
    [line("sl", 200), line("tp", 205, { label: "x".repeat(450) }), line("pending", 200, { own: true }), own],
    ["right 992 191", "right 880 186", "right 418 191", "right 992 214"],
  ],
  [
    "of a hedge both halves, each side's once",
    [
      line("entry", 200, { type: "SELL" }),
      line("avg", 201, { type: "BUY" }),
      line("group", 201, { type: "BUY" }),
      line("group", 201, { type: "BUY LIMIT" }),
    ],
    ["right 992 191", "right 992 213", "right 880 190"],
  ],
  [
    "several trades' also where a level's is",
    [line("sl", 200, { short: true }), line("group", 205, { type: "BUY" }), line("entry", 206)],
    ["right 992 191", "right 992 209", "right 880 185"],
  ],
  ["at the very top under its line", [line("entry", 395)], ["right 992 19"]],
  [
    "under the legend where they reach it",
    [line("entry", 370, { label: "x".repeat(600) }), line("entry", 369)],
    ["right 992 44", "right 992 22"],
  ],
  [
    "split: each side on its own",
    [line("entry", 200), line("sl", 200), line("tp", 200)],
    ["right 992 191", "left 96 191", "left 208 191"],
    "split",
  ],
  [
    "left: under the legend, and short lines stay right",
    [line("entry", 380), line("entry", 100, { short: true })],
    ["left 96 34", "right 992 291"],
    "left",
  ],
])("labels: %s", (_name, lines, expected, side = "right") => {
  // A price of 200 lies at height 200, and its label 9 above, at 191, or 14 below, at 214.
  const shown = lines.map((one) => ({ line: one, y: 400 - one.price }));
  const placed = placeLabels(shown, { plotW: 1000, plotH: 500, top: 0 }, side, (text) => text.length);
  expect(placed.map((label) => `${label.side} ${label.x} ${label.y}`)).toEqual(expected);
});

// At 7 px a character the whole label takes 133 px. A plot of 100 leaves 88, enough for the 84 of
// "BUY 0.02 lot"; one of 80 leaves 68, so the lot's unit goes too and an ellipsis takes its place.
test.each([
  [200, "BUY 0.02 lot, −0.30"],
  [100, "BUY 0.02 lot"],
  [80, "BUY 0.02…"],
])("on a plot %i wide a label keeps its beginning: %s", (plotW, expected) => {
  const entry = line("entry", 200, { label: "BUY 0.02 lot, −0.30", pl: { chars: 5, tone: "down" } });
  const [placed] = placeLabels(
    [{ line: entry, y: 200 }],
    { plotW, plotH: 500, top: 0 },
    "right",
    (text) => 7 * text.length,
  );
  expect(placed.line.label).toBe(expected);
  expect(placed.x - placed.width).toBeGreaterThanOrEqual(0);
});

test("a stop's label at the left edge stands behind a grid's text and a crowd's badge", () => {
  // The first area ends at 194, so the stop beside it starts 12 further on, at 206, and the next
  // label at 318. The second ends at 144 and gives 156. The last stop meets neither and keeps the
  // usual 96.
  const taken = [
    { x: 14, y: 185, width: 180, height: 14 },
    { x: 110, y: 291, width: 34, height: 18 },
  ];
  const shown = [line("sl", 200), line("tp", 205), line("tp", 100), line("sl", 50)].map((one) => ({
    line: one,
    y: 400 - one.price,
  }));
  const placed = placeLabels(shown, { plotW: 1000, plotH: 500, top: 0 }, "split", (text) => text.length, taken);
  expect(placed.map(({ x }) => x)).toEqual([206, 318, 156, 96]);
});

// An opacity of 0 is raised to 0.2, an empty colour falls back to the default, and the dotted
// style doesn't reach stops or pending orders.
test.each([
  [line("entry", 1, { type: "BUY" }), { color: "blue", width: 3, alpha: 0.2, dash: [1, 3] }],
  [line("entry", 1, { type: "SELL" }), { color: "var(--ink)" }],
  [line("sl", 1), { color: "var(--down)", dash: [6, 4] }],
  [line("pending", 1), { alpha: 0.6 * 0.2, dash: [2, 3] }],
])("the user's style and each kind's own: $id", (given, style) => {
  expect(lineStyle(given, { buy: "blue", sl: "", width: 3, alpha: 0, dash: "dot" })).toMatchObject(style);
});
