import { refuse } from "../../../shared/refusals/refusals.ts";
import type { Timeframe } from "../../../shared/timeframes.ts";
import type { Broker } from "../../broker/broker.ts";
import { readCandles } from "./read-candles.ts";

const FEWEST = 100;

/** As many of the candles as the broker has; refuses a history too short for the named test to tell anything. */
export async function backtestCandles(
  broker: Broker,
  symbol: string,
  timeframe: Timeframe,
  count: number,
  test: "backtest" | "grid backtest",
) {
  const candles = await readCandles(broker, symbol, timeframe, count);
  if (candles.length >= FEWEST) return candles;
  throw refuse("short_history", {
    found: `only ${candles.length} candles of ${symbol} ${timeframe} are available; a ${test} needs at least ${FEWEST}`,
  });
}
