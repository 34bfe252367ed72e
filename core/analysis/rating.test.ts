/*
 * Checks the rating from end to end on generated candles: oscillator values and votes, leans, the
 * needed history and the rounding of small values. The tally is also tested alone on hand-made
 * votes, and the pivot formulas on a single candle.
 */
import { expect, test } from "vitest";
import { type Vote, valueDigits } from "./oscillators.ts";
import { pivots } from "./pivots.ts";
import { summarize, tally } from "./rating.ts";
import { round, roundOrNull } from "./round.ts";
import { brokerCandles, walk } from "./testing.ts";

// The figures come from a separate script that follows the textbook formulas.
test.each([
  [
    420,
    3,
    "62.6621, 13.308, -76.1155, 58.9287 buy, 0.9128, -0.01, 0.3621 sell, 1.3914, -80.6452 buy, -0.081, 36.9287",
    [2, 3, 3],
  ],
  [
    700,
    12,
    "57.9446, 83.7912, 84.8935, 13.6412, 0.2234 buy, -0.02 sell, 0.1066 buy, 81.0535, -18.8034 sell, 0.3259, 53.3376",
    [2, 4, 4],
  ],
])("the oscillators and their votes on a walk of %i candles", (count, seed, expected, leans) => {
  const { oscillators, osc, ma, all } = summarize(walk(count, seed))!;
  const told = oscillators.map(({ value, vote }) => `${roundOrNull(value, 4)}${vote === "neutral" ? "" : ` ${vote}`}`);
  expect(told.join(", ")).toBe(expected);
  // In the first walk two buys and one sell among eleven votes score 0.09, which is within 0.1 and
  // so stays neutral, a lean of 2.
  expect([osc.lean, ma.lean, all.lean]).toEqual(leans);
});

test("on a price of five digits no oscillator is written as nothing", () => {
  // Prices near 1 make the oscillators that are measured in price tiny, so two decimals could show
  // them as 0.
  const euro = brokerCandles(walk(420, 3).map(({ close }) => close / 100));
  const written = summarize(euro)!.oscillators.map(({ id, value }) => Number(value!.toFixed(valueDigits(id, 5))));
  expect(written).not.toContain(0);
  expect([valueDigits("rsi", 5), valueDigits("macd", 0)]).toEqual([2, 2]);
});

test("an oversold RSI buys only once it turns", () => {
  // The small rise at each fifth step gives the RSI some gains to count. The last close is 131, so
  // 130 goes on falling and 131.5 turns up.
  const fall = Array.from({ length: 70 }, (_, i) => 200 - i + (i % 5 === 0 ? 1.5 : 0));
  const rsiVote = (close: number) => summarize(brokerCandles([...fall, close]))!.oscillators[0].vote;
  expect([rsiVote(130), rsiVote(131.5)]).toEqual(["neutral", "buy"]);
});

test.each([0.1, 1.1, 2345.67])("a price that stands at %d leans nowhere, whatever rounding leaves over", (price) => {
  const flat = brokerCandles(new Array(200).fill(price));
  // Eleven oscillators and two votes for each of six averages make 23. With 60 candles only the
  // periods 10 to 50 have a value, which leaves 8 and 19.
  expect(summarize(flat)!.all).toEqual({ buy: 0, neutral: 23, sell: 0, lean: 2 });
  // Averages that aren't there yet don't count.
  expect(summarize(flat.slice(0, 60))).toMatchObject({ bars: 60, ma: { neutral: 8 }, all: { neutral: 19 } });
  expect(summarize(flat.slice(0, 59))).toBeNull();
});

test("a score on a border stays on the milder side", () => {
  // The score is net / 10, so 5 lands exactly on the border of 0.5 and 1 on that of 0.1.
  const ofTen = (net: number) =>
    Array.from({ length: 10 }, (_, i): Vote => (i >= Math.abs(net) ? "neutral" : net > 0 ? "buy" : "sell"));
  expect([-6, -5, -2, -1, 1, 2, 5, 6].map((net) => tally(ofTen(net)).lean)).toEqual([0, 1, 1, 2, 2, 3, 3, 4]);
  expect(tally([]).lean).toBe(2);
});

test.each([
  ["classic", [134, 122, 114, 102, 94, 82, 74]],
  ["fibonacci", [122, 114.36, 109.64, 102, 94.36, 89.64, 82]],
  ["camarilla", [111.5, 109.67, 107.83, 106, 104.17, 102.33, 100.5]],
] as const)("%s pivots", (kind, prices) => {
  // Open, high, low and close. The typical price is 306 / 3 = 102 and the range 20, so the classic
  // R1 is 204 - 90 = 114.
  const [day] = brokerCandles([[95, 110, 90, 106]]);
  expect(pivots(day, kind).map(({ price }) => round(price))).toEqual(prices);
});
