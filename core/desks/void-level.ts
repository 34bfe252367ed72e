import type { Finding } from "../../shared/watch.ts";
import { NOISE } from "../analysis/round.ts";
import type { BrokerCandle, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";

type Idea = Pick<Finding, "side" | "void_beyond">;

const MINUTE_S = 60;

/** The void level, once the price has reached it. A symbol without a price has reached nothing. */
export function voidPassed(
  { side, void_beyond: level }: Idea,
  { bid, ask }: Pick<SymbolInfo, "bid" | "ask">,
): number | undefined {
  return level !== undefined && bid > 0 && (side === "buy" ? bid <= level : ask >= level) ? level : undefined;
}

/** The void level, if one of these candles has met it. They tell the bids, and a sell's void level is met by the ask. */
function voidMet(
  { side, void_beyond: level }: Idea,
  candles: readonly BrokerCandle[],
  { point }: Pick<SymbolInfo, "point">,
): number | undefined {
  if (level === undefined) return undefined;
  const meets = ({ low, high, spread }: BrokerCandle) =>
    side === "buy" ? low <= level : high + spread * point >= level - NOISE;
  return candles.some(meets) ? level : undefined;
}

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
