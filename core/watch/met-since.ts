import type { Broker } from "../broker/broker.ts";
import { type Idea, voidMet, voidPassed } from "./prices.ts";

const MINUTE_S = 60;

/**
 * An idea's void level, if the price has met it since `from` (in the broker's time), though it may have come back. The
 * candles of the last two minutes are read, and those of `lastMs`.
 */
export async function metSince(
  broker: Broker,
  idea: Idea & { symbol: string },
  from: number,
  lastMs: number,
): Promise<number | undefined> {
  const { symbol } = idea;
  const info = await broker.getSymbolInfo(symbol);
  const level = voidPassed(idea, info);
  if (level !== undefined) return level;
  const minutes = Math.ceil(lastMs / 60_000) + 1;
  const candles = await broker.getCandles(symbol, "M1", Math.max(2, minutes));
  const isSince = ({ time }: { time: number }) => time >= from;
  const met = voidMet(idea, candles.filter(isSince), info);
  const first = candles.filter(({ time }) => time < from && from < time + MINUTE_S);
  if (met !== undefined || voidMet(idea, first, info) === undefined) return met;
  // The minute in which the wait began has met it. Only its seconds tell whether that was later; older experts lack them.
  const seconds = await broker.getTickBars(symbol, "S", 1, 2 * MINUTE_S).catch(() => []);
  return voidMet(idea, seconds.filter(isSince), info);
}
