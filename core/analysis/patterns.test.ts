/*
 * Feeds short made-up candle lists to the pattern search and compares its hits as lines of text.
 * The single-candle shapes are set after a quiet run that gives them a usual range; double tops,
 * sweeps and the order of hits have lists of their own, filtered to the hits in question.
 */
import { expect, test } from "vitest";
import type { Row } from "../studies/testing.ts";
import { detectPatterns } from "./patterns.ts";
import { brokerCandles } from "./testing.ts";

/**
 * The candle added at 1000 stands for the one still forming: it is dropped before the search, so
 * the rows themselves all count as closed. A wing of 1 lets lists this short have swings.
 */
const told = (rows: Row[], lookback?: number) =>
  detectPatterns(brokerCandles([...rows, 1000]), lookback, 1).map(({ index, name, price, note = "" }) =>
    `${index} ${name} ${price} ${note}`.trim(),
  );

/** Fourteen candles of range 2 and body 1, each above the one before, so that none of them is a pattern. */
const quiet = Array.from({ length: 14 }, (_value, i) => [10 + i, 11.5 + i, 9.5 + i, 11 + i]);
/**
 * The lookback is the number of added rows, so hits can begin only at index 14, the first candle
 * after the quiet ones.
 */
const after = (...rows: Row[]) => told([...quiet, ...rows], rows.length);

test.each<[string, string[], string[]]>([
  ["bullish_engulfing", after([24, 24.6, 22.6, 23], [22.9, 25, 22, 24.1]), ["15 bullish_engulfing 24.1"]],
  ["a body no larger than the one before", after([24, 24.6, 22.6, 23], [23, 25, 22, 24]), []],
  ["bearish_engulfing", after([24.1, 25, 22, 22.9]), ["14 bearish_engulfing 22.9"]],
  ["hammer", after([25, 25.5, 22, 25.4]), ["14 hammer 25.4 long lower wick"]],
  ["shooting_star", after([25, 28.5, 24.9, 25.4]), ["14 shooting_star 25.4 long upper wick"]],
  ["doji", after([25, 26, 24, 25.1]), ["14 doji 25.1"]],
  ["a doji in a candle too short to matter", after([25, 25.5, 24.9, 25]), []],
  ["inside_bar", after([23.2, 24.5, 22.5, 24]), ["14 inside_bar 24"]],
  [
    "morning_star",
    after([23.9, 24.5, 19.5, 20], [19, 19.9, 18.5, 19.5], [20, 23, 19.8, 22.5]),
    ["16 morning_star 22.5"],
  ],
  ["evening_star", after([24, 28.5, 23.5, 28], [29, 29.9, 28.6, 29.5], [28, 28.8, 25, 25.5]), ["16 evening_star 25.5"]],
])("%s", (_name, hits, expected) => {
  expect(hits).toEqual(expected);
});

/**
 * The body of 0.8 in a range of 2 is too large a share for a doji or a hammer.
 */
const wide = (price: number) => [price - 0.4, price + 1, price - 1, price + 0.4];

test("double tops and bottoms within a third of the usual range, with their neckline", () => {
  const hits = (...prices: number[]) => told(prices.map(wide)).filter((hit) => hit.includes("neckline"));
  const start = Array.from({ length: 12 }, (_value, i) => i);
  // The highs 21 and 21.5 are near enough to match; in the next case 21 and 24 are not. The
  // neckline is the low of the candle at 15, which is 14.
  expect(hits(...start, 20, 15, 20.5, 14)).toEqual(["14 double_top 21.5 neckline 14"]);
  expect(hits(...start, 20, 15, 23, 14)).toEqual([]);
  expect(hits(...start.map((price) => 30 - price), 10, 15, 9.5, 16)).toEqual(["14 double_bottom 8.5 neckline 16"]);
});

test("a sweep is the first candle beyond the newest swing that closes back inside", () => {
  const sweeps = (...rows: Row[]) => told(rows).filter((hit) => hit.includes("sweep"));
  const top = [1, 5, 3];
  expect(sweeps(...top, [3, 6, 3, 4])).toEqual([
    "3 liquidity_sweep_high 5 took the swing high and closed back below it",
  ]);
  // A close exactly on the swing price, 5, is not back inside.
  expect(sweeps(...top, [3, 6, 3, 5])).toEqual([]);
  // The candle at 6 has been beyond the swing at 5 already, so the next one is not the first.
  expect(sweeps(...top, 6, [6, 7, 4, 4])).toEqual([]);
  expect(sweeps(9, 5, 7, [7, 7, 4, 6])).toEqual([
    "3 liquidity_sweep_low 5 took the swing low and closed back above it",
  ]);
});

test("hits come in bar order, and from closed candles only", () => {
  const hits = told([1, 5, 3, 5, 4, 4]).map((hit) => hit.split(" ", 2).join(" "));
  // Index 0 and 1 can't have hits. On the same bar candle patterns come before double tops.
  expect(hits).toEqual(["2 doji", "3 doji", "3 double_top", "4 doji", "5 doji", "5 inside_bar"]);
  expect(detectPatterns([])).toEqual([]);
});
