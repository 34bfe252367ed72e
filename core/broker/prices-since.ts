import type { BrokerCandle } from "../bridge/records.ts";
import { type Broker, CANDLE_PAGE } from "./broker.ts";
import { lineBroke } from "./line.ts";

/** The finest first, with their seconds. */
const TIMEFRAMES = [
  ["S1", 1],
  ["M1", 60],
  ["H1", 3600],
] as const;

/** A candle, with the time at which it ended or will end. */
export type Span = BrokerCandle & { end: number };

/**
 * The candles since a moment (in the broker's time), the finest that reach back so far; nothing where none do. The second of
 * that moment is left out: it also holds the prices of before. A minute or an hour that began before is counted whole.
 * `mostMinutes`: how many candles of a minute may be asked for.
 */
export async function pricesSince(
  { broker }: { broker: Broker },
  symbol: string,
  from: number,
  mostMinutes = CANDLE_PAGE,
): Promise<Span[] | undefined> {
  const { server_time } = await broker.getAccount();
  for (const [timeframe, length] of TIMEFRAMES) {
    const count = Math.ceil((server_time - from) / length) + 10;
    if (count > (timeframe === "M1" ? mostMinutes : CANDLE_PAGE)) continue;
    const candles = await broker.getCandles(symbol, timeframe, count).catch(async (error) => {
      if (await lineBroke(broker, error)) throw error;
      // An older expert has no seconds.
      return [];
    });
    if (candles[0]?.time <= from) {
      return candles.map((candle) => ({ ...candle, end: candle.time + length })).filter(({ end }) => end > from + 1);
    }
  }
  return undefined;
}
