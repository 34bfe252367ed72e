import type { BrokerCandle } from "../bridge/records.ts";
import { swings2 } from "./swings.ts";

interface TrendLineFit {
  side: "up" | "down";
  a: { time: number; price: number };
  b: { time: number; price: number };
  /** How many candles reach it. */
  touches: number;
}

/**
 * A rising line under the market and a falling one over it: through the newest swing and the latest one before it from
 * which no candle has closed through the line.
 */
export function trendLines(closed: readonly BrokerCandle[], wing: number, tolerance: number): TrendLineFit[] {
  const swings = swings2(closed, wing);
  return (["up", "down"] as const).flatMap((side) => {
    const sign = side === "up" ? 1 : -1;
    const [b, ...before] = swings
      .filter(({ kind }) => kind === (side === "up" ? "low" : "high"))
      .slice(-5)
      .reverse();
    for (const a of before) {
      const slope = (b.price - a.price) / (b.index - a.index);
      if (sign * slope <= 0) continue;
      const since = closed.slice(a.index).map((candle, i) => ({ ...candle, line: a.price + slope * i }));
      if (since.some(({ close, line }) => sign * (line - close) > tolerance)) continue;
      const reach = ({ high, low }: BrokerCandle) => (side === "up" ? low : high);
      const touches = since.filter((candle) => Math.abs(reach(candle) - candle.line) <= tolerance).length;
      return { side, a: { time: a.time, price: a.price }, b: { time: b.time, price: b.price }, touches };
    }
    return [];
  });
}
