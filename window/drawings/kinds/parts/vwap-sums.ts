import type { Candle } from "../../../../core/studies/records.ts";

export const typicalPrice = ({ high, low, close }: Candle): number => (high + low + close) / 3;

/** Entry i holds the sums over the candles before i. */
interface Sums {
  candles: readonly Candle[];
  turnover: number[];
  volume: number[];
}

/** By a chart's oldest candle, which stays the same record while quotes and new bars come. */
const kept = new WeakMap<Candle, Sums>();

/** Summed once for all anchors, and after that only from the first candle that changed. */
function sumsOf(candles: readonly Candle[]): Sums {
  const sums = kept.get(candles[0]) ?? { candles: [], turnover: [0], volume: [0] };
  if (sums.candles === candles) return sums;
  let i = 0;
  while (i < candles.length && candles[i] === sums.candles[i]) i++;
  for (; i < candles.length; i++) {
    const volume = Math.max(1, candles[i].tick_volume);
    sums.turnover[i + 1] = sums.turnover[i] + typicalPrice(candles[i]) * volume;
    sums.volume[i + 1] = sums.volume[i] + volume;
  }
  sums.candles = candles;
  kept.set(candles[0], sums);
  return sums;
}

/** Answers the volume-weighted average price from the anchor's bar to any later one. */
export function vwapFrom(candles: readonly Candle[], anchor: number): (bar: number) => number {
  const { turnover, volume } = sumsOf(candles);
  return (bar) => (turnover[bar + 1] - turnover[anchor]) / (volume[bar + 1] - volume[anchor]);
}
