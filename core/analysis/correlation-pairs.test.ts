/*
 * Checks `correlationPairs` on short series whose log returns are chosen by hand, so that each
 * expected correlation can be worked out on paper.
 */
import { expect, test } from "vitest";
import { correlationPairs } from "./correlation-pairs.ts";
import { brokerCandles } from "./testing.ts";

/** Candles whose returns are these multiples of one logarithm. */
function moving(symbol: string, returns: number[]) {
  const closes = [8];
  // A return of 1 doubles the close and -1 halves it, so [1, -1] gives 8, 16, 8.
  for (const ret of returns) closes.push(closes[closes.length - 1] * 2 ** ret);
  return { symbol, candles: brokerCandles(closes) };
}

const A = moving("A", [1, -1, 1, -1]);

test.each([
  [[2, -2, 2, -2], 1, "strongly together"],
  [[-1, 0, 0, 1], -0.71, "strongly opposite"],
  [[1, 0, 0, 0], 0.58, "moderately together"],
  [[1, 1, -1, -1], 0, "weak"],
  [[0, 0, 0, 0], null, "not enough data"],
  [[1], null, "not enough data"],
])("against the returns %j", (returns, correlation, reading) => {
  expect(correlationPairs([A, moving("B", returns)])).toEqual([
    { a: "A", b: "B", correlation, common_bars: returns.length + 1, reading },
  ]);
});

test("only bars that both have are compared, and the strongest pair comes first", () => {
  // Without its second candle, C shares the closes 8, 8, 16, 8 with A, hence a correlation of 1
  // over 4 bars. The flat B yields null, which sorts as 0.
  const gapped = { symbol: "C", candles: A.candles.toSpliced(1, 1) };
  expect(correlationPairs([A, moving("B", [0, 0, 0, 0]), gapped])).toMatchObject([
    { a: "A", b: "C", correlation: 1, common_bars: 4 },
    { a: "A", b: "B" },
    { a: "B", b: "C" },
  ]);
});
