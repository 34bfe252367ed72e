/*
 * Checks the regime of a single timeframe and the way in which several are combined into one bias.
 * Generated walks lead to each regime, and flat prices show what stays null and how much history
 * is needed. The expected texts are Indonesian unless a test switches the language, which is a
 * setting shared by all the tests here.
 */
import { afterEach, expect, test } from "vitest";
import type { Timeframe } from "../../shared/timeframes.ts";
import { setCoreLang } from "../text/ct.ts";
import { combineRegimes, type RegimeBrief } from "./combined-regime.ts";
import { analyzeTimeframe } from "./regime.ts";
import { brokerCandles, walk } from "./testing.ts";

// Without this the English set by one test would leak into the later ones, which expect
// Indonesian.
afterEach(() => setCoreLang("id"));

// The figures of the walks come from a separate script that follows the textbook formulas.
test("a trend, figure by figure", () => {
  // The last candle counts as still forming, so 419 of the 420 are used and the last closed one
  // has index 418.
  const candles = walk(420, 3);
  // The trend scores 2 for the ADX, 1 for a slope of at least 0.15 and 1 for the aligned averages;
  // the narrow bands give the range its only point. The note says 59.2 beside 59.25 because both
  // are rounded from the raw value, not one from the other.
  expect(analyzeTimeframe("H1", candles)).toEqual({
    timeframe: "H1",
    bars_used: 419,
    last_closed_time: candles[418].time,
    last_close: candles[418].close,
    regime: "trending",
    direction: "up",
    strength: "strong",
    scores: { trend: 4, range: 1 },
    adx: 59.25,
    plus_di: 38.56,
    minus_di: 7.69,
    ema20: 100.53823,
    ema50: 99.85755,
    ema200: 98.86879,
    ema50_slope_atr: 0.17,
    ema_alignment: "bullish",
    price_vs_ema50: "above",
    price_vs_ema200: "above",
    atr: 0.30081,
    atr_pct: 0.3,
    bb_width_pct: 0.54,
    bb_width_percentile: 0.12,
    range_high_50: 101.47,
    range_low_50: 98.02,
    notes: [
      "ADX 59.2 >= 25: ada tren",
      "Bollinger menyempit tajam (squeeze): waspada breakout",
      "EMA selaras bullish, harga di atas EMA50",
    ],
  });
});

test("the range of a currency pair keeps its decimals", () => {
  const pair = walk(120, 1).map(({ high, low, close, ...rest }) => ({
    ...rest,
    ...{ high: high / 100, low: low / 100, close: close / 100 },
  }));
  // Two decimals would give 1.00 - 1.01. The note takes as many as the edges need, here four.
  expect(analyzeTimeframe("H1", pair).notes.at(-1)).toContain("range 50 bar 0.9999 - 1.0147");
});

// Each expectation reads regime, direction, strength and trend score to range score. A range
// always reports mixed. A higher trend score with mixed votes on direction becomes transitional,
// and so does a tie, which keeps its direction. Walks of 61 candles leave 60 closed ones, the
// fewest allowed and too few for an EMA 200.
test.each([
  ["a range has no direction", 120, 1, "ranging mixed weak 1:4", "50-bar range 99.99 - 101.47"],
  [
    "a trend that the averages don't follow yet",
    420,
    7,
    "trending down strong 3:1",
    "EMA not aligned, price below EMA50",
  ],
  ["without an EMA 200 the close confirms", 61, 10, "trending down moderate 3:1", "EMA aligned bearish, price below"],
  [
    "a trend without a direction is none",
    700,
    16,
    "transitional mixed moderate 3:1",
    "ADX is high but direction conflicts",
  ],
  ["a tie keeps its direction", 61, 110, "transitional down weak 1:1", "ADX 23.2 in the grey zone 20-25"],
])("%s", (_name, count, seed, expected, lastNote) => {
  setCoreLang("en");
  const { regime, direction, strength, scores, notes } = analyzeTimeframe("H1", walk(count, seed));
  expect(`${regime} ${direction} ${strength} ${scores.trend}:${scores.range}`).toBe(expected);
  expect(notes.at(-1)).toContain(lastNote);
});

test("sixty closed candles are needed, and what they can't tell is null", () => {
  // One candle more than the minimum, as the last is not closed. Cutting off another leaves 59 and
  // must throw.
  const flat = brokerCandles(new Array(61).fill(1.1));
  expect(analyzeTimeframe("M5", flat)).toMatchObject({
    regime: "ranging",
    ema200: null,
    price_vs_ema200: "n/a",
    ema50_slope_atr: null,
  });
  expect(() => analyzeTimeframe("M5", flat.slice(1))).toThrow("M5: need at least 60 closed bars, got 59");
});

const brief = (timeframe: Timeframe, state: "up" | "down" | "ranging" | "transitional"): RegimeBrief =>
  state === "up" || state === "down"
    ? { timeframe, regime: "trending", direction: state, adx: 30 }
    : { timeframe, regime: state, direction: "mixed", adx: 17.5 };

// The timeframes come in varying order, yet the bias is always that of the highest. Ranging
// everywhere does not count as aligned. In the last case W1 is named, the higher of the two that
// range inside the MN1 trend.
test.each([
  [[brief("H1", "up")], "bullish H1 true", "H1 tren naik (ADX 30). Bacaan: tren naik selaras di semua timeframe:"],
  [[brief("H1", "ranging")], "neutral H1 false", "H1 ranging (ADX 17,5). Bacaan: market ranging di semua timeframe:"],
  [[brief("H4", "transitional"), brief("H1", "ranging")], "neutral H4 false", "Bacaan: belum ada tren yang jelas"],
  [
    [brief("H1", "up"), brief("H4", "transitional")],
    "neutral H4 false",
    "H4 transisi (ADX 17,5), H1 tren naik (ADX 30). Bacaan: H4 belum menunjukkan tren;",
  ],
  [
    [brief("M15", "down"), brief("H1", "ranging"), brief("H4", "up")],
    "bullish H4 false",
    "koreksi melawan tren naik di M15: tunggu koreksi selesai sebelum entry searah H4.",
  ],
  [
    [brief("MN1", "down"), brief("M1", "ranging"), brief("W1", "ranging")],
    "bearish MN1 false",
    "konsolidasi di W1 di dalam tren turun MN1: cari entry SELL di resistance.",
  ],
])("the highest timeframe sets the bias (%#)", (regimes, expected, words) => {
  const { bias, bias_timeframe, aligned, summary } = combineRegimes(regimes);
  expect(`${bias} ${bias_timeframe} ${aligned}`).toBe(expected);
  expect(summary).toContain(words);
});
