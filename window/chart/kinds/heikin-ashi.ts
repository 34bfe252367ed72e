import type { Candle } from "../../../core/studies/records.ts";

function averaged(candle: Candle, before: Candle | undefined): Candle {
  const { open: from, close: to } = before ?? candle;
  const open = (from + to) / 2;
  const close = (candle.open + candle.high + candle.low + candle.close) / 4;
  return { ...candle, open, close, high: Math.max(candle.high, open, close), low: Math.min(candle.low, open, close) };
}

/**
 * With `earlier`, an earlier call's candles and answer, only what follows the candles that are still the same records
 * is computed: for a quote, that is the forming one.
 */
export function heikinAshi(
  candles: readonly Candle[],
  earlier?: { candles: readonly Candle[]; bars: readonly Candle[] },
): Candle[] {
  let same = 0;
  if (earlier) while (same < candles.length && candles[same] === earlier.candles[same]) same++;
  const bars = earlier?.bars.slice(0, same) ?? [];
  for (let i = same; i < candles.length; i++) bars.push(averaged(candles[i], bars.at(-1)));
  return bars;
}
