/*
 * Feeds short handmade price rows to the swing and structure code and compares what comes back,
 * mostly as compact strings. A plain number stands for a candle whose four prices are equal, a row
 * of four for open, high, low and close. structureOf appends one more candle, which
 * marketStructure drops as still forming, so every row given counts as closed. Its wing of 1 lets
 * one candle on each side confirm a swing.
 */
import { expect, test } from "vitest";
import type { Row } from "../studies/testing.ts";
import { marketStructure } from "./structure.ts";
import { swings2 } from "./swings.ts";
import { brokerCandles, walk } from "./testing.ts";

/** The structure once these candles have closed; the forming one is of no account. */
const structureOf = (rows: Row[], wing = 1) => marketStructure(brokerCandles([...rows, 1000]), wing);

test("swings are labelled against the one of their kind before", () => {
  // An equal price is no gain: the second high of 5 is LH and the second low of 1 is LL. The first
  // of each kind has nothing before it and shows as "-".
  const swings = swings2(brokerCandles([3, 5, 2, 5, 1, 6, 1, 4, 2, 3]), 1);
  expect(swings.map(({ index, label = "-" }) => `${index} ${label}`).join(" ")).toBe(
    "1 - 2 - 3 LH 4 LL 5 HH 6 LL 7 LH 8 HL",
  );
  // A candle that reaches beyond its neighbours both ways gives two swings, the high first.
  expect(swings2(brokerCandles([5, [5, 9, 1, 5], 5]), 1).map(({ kind, price }) => [kind, price])).toEqual([
    ["high", 9],
    ["low", 1],
  ]);
});

// In the strong move the close of 10 is beyond both highs but breaks only 7, the newest; 9 falls
// to the next close, 11. In the rise that ends at 2, four rising labels against one would still
// read "up", but the bearish last break makes it "range".
test.each<[string, Row[], string, ReturnType<typeof structureOf>["trend"]]>([
  ["a close on the level breaks nothing", [1, 5, 3, 5], "", "range"],
  ["a swing counts once its right wing has closed", [1, 5, 3, 6, 4], "3 BOS bullish 5", "range"],
  [
    "a strong move breaks older levels one by one",
    [1, 9, 3, 7, 4, 10, 11, 12],
    "5 BOS bullish 7 6 BOS bullish 9",
    "range",
  ],
  [
    "a break the other way is a change of character",
    [2, 4, 3, 5, 6, 4, 2, 7],
    "3 BOS bullish 4 6 CHoCH bearish 3 7 CHoCH bullish 6",
    "range",
  ],
  ["an outside candle is done with once broken", [5, [5, 9, 3, 5], 5, 10, 2], "3 BOS bullish 9", "range"],
  ["higher highs and higher lows", [1, 5, 3, 7, 5, 9, 7, 8], "3 BOS bullish 5 5 BOS bullish 7", "up"],
  [
    "a close below the last low ends the rise",
    [1, 5, 3, 7, 5, 9, 7, 8, 2],
    "3 BOS bullish 5 5 BOS bullish 7 8 CHoCH bearish 7",
    "range",
  ],
  ["lower ones", [9, 5, 7, 3, 5, 1, 3, 2], "3 BOS bearish 5 5 BOS bearish 3", "down"],
])("%s", (_name, rows, breaks, trend) => {
  const structure = structureOf(rows);
  expect(structure.breaks.map(({ index, kind, side, level }) => `${index} ${kind} ${side} ${level}`).join(" ")).toBe(
    breaks,
  );
  expect(structure.trend).toBe(trend);
});

/** A high of 14, the falling candle before the close beyond it, and a gap that the break leaves between 13 and 14.5. */
const rally: Row[] = [
  [10, 11, 9, 10],
  [10, 14, 10, 13],
  [13, 13, 11, 12],
  [12, 16, 12, 15],
  [15, 17, 14.5, 16],
];

// A gap goes as soon as a low touches 13, while the block goes only on a close below 11: a low of
// 10 with a close of 11 leaves it standing.
test.each<[string, Row[], string]>([
  ["both stand", rally, "order_block 2 11-13 fair_value_gap 3 13-14.5"],
  ["the gap entered, not crossed", [...rally, [16, 16, 13.1, 14]], "order_block 2 11-13 fair_value_gap 3 13-14.5"],
  ["the gap filled to its edge", [...rally, [16, 16, 13, 14]], "order_block 2 11-13"],
  ["a close on the block's edge", [...rally, [16, 16, 10, 11]], "order_block 2 11-13"],
  ["a close through it", [...rally, [16, 16, 10, 10.9]], ""],
  ["no candle against the move", [2, 4, 3, 5], "fair_value_gap 1 2-3 fair_value_gap 2 4-5"],
])("order blocks and gaps: %s", (_name, rows, expected) => {
  const { order_blocks, fair_value_gaps } = structureOf(rows);
  const zones = [...order_blocks, ...fair_value_gaps];
  expect(zones.map(({ kind, index, from, to }) => `${kind} ${index} ${from}-${to}`).join(" ")).toBe(expected);
});

test("a falling market mirrors a rising one", () => {
  // Subtracting from 20 turns each high into a low, so the two swap places to keep the row valid.
  const down = rally.map((row) => (row as number[]).map((price) => 20 - price)).map(([o, h, l, c]) => [o, l, h, c]);
  const { bias, order_blocks, fair_value_gaps, last_swing_high, last_swing_low, price } = structureOf(down);
  expect(order_blocks).toMatchObject([{ side: "bearish", from: 7, to: 9, index: 2 }]);
  expect(fair_value_gaps).toMatchObject([{ side: "bearish", from: 5.5, to: 7, index: 3 }]);
  expect([bias, last_swing_high, last_swing_low?.price, price]).toEqual(["bearish", null, 6, 4]);
});

test("without a closed candle there is no structure", () => {
  const none = { trend: "range", bias: null, price: 0, last_swing_high: null, last_swing_low: null };
  const empty = { swings: [], breaks: [], order_blocks: [], fair_value_gaps: [] };
  // The single 5 is itself the forming candle, so neither input has a closed one.
  for (const rows of [[], [5]]) expect(marketStructure(brokerCandles(rows))).toEqual({ ...none, ...empty });
});

test("a candle before several breaks is one order block", () => {
  for (let seed = 1; seed < 9; seed++) {
    const { order_blocks } = marketStructure(walk(300, seed));
    // A side and time that occurred twice would make the set smaller than the list.
    expect(new Set(order_blocks.map(({ side, time }) => `${side} ${time}`)).size).toBe(order_blocks.length);
  }
});
