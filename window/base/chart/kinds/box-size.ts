import type { Candle } from "../../../../core/studies/records.ts";

const PERIOD = 14;

/** The box that suits these candles: what a closed one usually spans, to two figures, and never under a point. */
export function defaultBoxSize(candles: readonly Candle[], digits: number): number {
  const inPoints = (price: number) => Number(Math.max(price, 10 ** -digits).toFixed(digits));
  if (candles.length < 3) return inPoints((candles[0]?.close ?? 1) * 0.001);

  let average = 0;
  for (let i = 1; i < candles.length - 1; i++) {
    const { high, low } = candles[i];
    const { close } = candles[i - 1];
    // The plain mean of the first ones, Wilder's smoothing from then on.
    average += (Math.max(high, close) - Math.min(low, close) - average) / Math.min(i, PERIOD);
  }
  const size = average > 0 ? average : candles[candles.length - 1].close * 0.001;
  return inPoints(Number(size.toPrecision(2)));
}

/** An automatic box gives way to one that is this many times larger or smaller. */
const OUTGROWN = 1.5;

/**
 * The box that suits a chart as it goes on. `defaultBoxSize` alone would change at more than every other candle, and
 * with it every brick of the chart. `of` names the candles: each have a box of their own.
 */
export function steadyBoxSize() {
  const held = new Map<string, number>();
  return (of: string, candles: readonly Candle[], digits: number): number => {
    const box = defaultBoxSize(candles, digits);
    const before = held.get(of);
    if (before && Math.max(box / before, before / box) < OUTGROWN) return before;
    held.set(of, box);
    return box;
  };
}
