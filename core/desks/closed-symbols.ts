import type { Broker } from "../broker/broker.ts";

/** A market without a new minute candle for longer than this is closed. */
const MARKET_QUIET_SEC = 600;

/** A symbol whose candles can't be read counts as open. */
export async function closedSymbols(broker: Broker, symbols: readonly string[]): Promise<string[]> {
  const { server_time } = await broker.getAccount();
  const closed: string[] = [];
  for (const symbol of symbols) {
    const last = (await broker.getCandles(symbol, "M1", 1).catch(() => [])).at(-1);
    if (last && server_time - last.time > MARKET_QUIET_SEC) closed.push(symbol);
  }
  return closed;
}
