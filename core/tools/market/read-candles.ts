import type { Timeframe } from "../../../shared/timeframes.ts";
import type { BrokerCandle } from "../../bridge/records.ts";
import { type Broker, CANDLE_PAGE } from "../../broker/broker.ts";
import { inBulkLane } from "../../call/call.ts";

type CandleSource = Pick<Broker, "getCandles">;

/**
 * The newest `count` candles, oldest first, the forming one included; fewer where the history ends, or once a page
 * reaches back to the time `until`. Page by page in the slow lane: an order never waits behind them.
 */
export function readCandles(
  broker: CandleSource,
  symbol: string,
  timeframe: Timeframe,
  count: number,
  until = Number.NEGATIVE_INFINITY,
): Promise<BrokerCandle[]> {
  return inBulkLane(async () => {
    // A candle that opens between two requests makes their pages overlap.
    const byTime = new Map<number, BrokerCandle>();
    for (let start = 0; start < count; start += CANDLE_PAGE) {
      const asked = Math.min(CANDLE_PAGE, count - start);
      const page = await broker.getCandles(symbol, timeframe, asked, start);
      const held = byTime.size;
      for (const candle of page) byTime.set(candle.time, candle);
      // An old expert knows no start, and would send its newest page over and over.
      if (page.length < asked || byTime.size === held || page[0].time <= until) break;
    }
    return [...byTime.values()].sort((a, b) => a.time - b.time);
  });
}

/** The last finished day, when the history has one. */
export async function previousDay(broker: CandleSource, symbol: string): Promise<BrokerCandle | undefined> {
  return (await broker.getCandles(symbol, "D1", 2)).at(-2);
}
