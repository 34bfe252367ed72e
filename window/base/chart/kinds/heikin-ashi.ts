/*
 * Smooths candles into Heikin Ashi ones, each opening at the middle of the computed body before
 * it, so they must be built in order from the oldest.
 */
import type { Candle } from "../../../../core/studies/records.ts";

/** `previous` is the computed candle before it; the first has none. */
export function heikinAshiBar(candle: Candle, previous: Candle | undefined): Candle {
  // The first candle stands in for its own predecessor.
  const { open: from, close: to } = previous ?? candle;
  const open = (from + to) / 2;
  const close = (candle.open + candle.high + candle.low + candle.close) / 4;
  return { ...candle, open, close, high: Math.max(candle.high, open, close), low: Math.min(candle.low, open, close) };
}

export function heikinAshi(candles: readonly Candle[]): Candle[] {
  const bars: Candle[] = [];
  for (const candle of candles) bars.push(heikinAshiBar(candle, bars.at(-1)));
  return bars;
}
