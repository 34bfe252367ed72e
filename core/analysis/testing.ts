import type { BrokerCandle } from "../bridge/records.ts";
import { candlesOf, type Row, realistic } from "../studies/testing.ts";

/** The broker's candles for tests, from the same rows as those of the studies. */
export function brokerCandles(rows: readonly Row[], minutes = 60): BrokerCandle[] {
  return candlesOf(rows, minutes).map((candle) => ({ ...candle, time: Date.parse(candle.time) / 1000, spread: 10 }));
}

/** The same market-like hourly candles around 100 for the same seed. */
export const walk = (count: number, seed: number): BrokerCandle[] =>
  brokerCandles(realistic(count, 1, seed).map(({ open, high, low, close }) => [open, high, low, close]));
