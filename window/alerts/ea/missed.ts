import { clockOffsetOf } from "../../base/clocks.ts";
import { callTool } from "../../base/data/call-tool.ts";
import { CANDLE_PAGE } from "../../candles/candle-history.ts";
import type { PriceAlert } from "../records.ts";
import { copyKind } from "./kinds.ts";

const MINUTE_MS = 60_000;

/**
 * When the price first came to an alert's level after `since`, by this computer's clock; none if it didn't, or nobody can
 * tell. The candle of that moment doesn't count: part of it is older.
 */
export async function firstReached(
  { op, price }: PriceAlert,
  { account, symbol }: { account: string; symbol: string },
  since: number,
): Promise<number | undefined> {
  const minutes = Math.ceil((Date.now() - since) / MINUTE_MS) + 2;
  const timeframe = minutes <= CANDLE_PAGE ? "M1" : "H1";
  const [summary, answer] = await Promise.all([
    callTool("get_account_summary", { account }),
    callTool("get_candles", { account, symbol, timeframe, count: Math.min(minutes, CANDLE_PAGE) }),
  ]);
  const offset = summary.ok ? clockOffsetOf(summary.data.server_time, Date.now()) : null;
  if (!answer.ok || offset === null) return undefined;
  const candles = answer.data.candles.map((one) => ({ ...one, at: Date.parse(one.time) - offset }));
  const before = candles.findLast(({ at }) => at <= since);
  const kind = before && copyKind(op, price, before.close);
  if (!kind) return undefined;
  return candles.find(({ at, high, low }) => at > since && (kind === "price_above" ? high >= price : low <= price))?.at;
}
