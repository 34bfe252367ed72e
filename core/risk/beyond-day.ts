import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { lotsOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import type { OpenRequest } from "../bridge/records.ts";
import { lastingName, theCall } from "../call/call.ts";
import { isUsersYes, REMEMBERED_MS } from "./declined.ts";
import { entryPrice } from "./entry-price.ts";
import type { TradeGuard } from "./guard.ts";
import { atStop, dayLossAtStops, dayResult, noRoomInDay } from "./loss.ts";
import { entriesBeforeOrder } from "./ownership.ts";

const limit = "max_daily_loss_usd";

/**
 * Why an AI may not send these new orders, which are one trade, by itself: with their stops and all others hit, the day could
 * end beyond its limit. Its user may, who reads that in the slip. What has no stop goes while something of the limit is left,
 * unless its AI has only left out the stop for which it was just told this.
 */
export async function beyondDayProblems(
  guard: TradeGuard,
  orders: readonly Omit<OpenRequest, "comment" | "deviation">[],
): Promise<Reason[]> {
  const { audit, broker, limits, opts } = guard;
  const { by, arranged } = theCall();
  const most = limits.max_daily_loss_usd;
  if (most === null || orders.length === 0 || by.kind !== "ai" || arranged || isUsersYes()) return [];
  const [{ symbol, side }] = orders;
  const hasStop = orders.some(({ sl }) => sl);
  if (!hasStop && audit.wasBeyondDay(opts.accountKey ?? "", lastingName(by)!, { symbol, side }, REMEMBERED_MS)) {
    return [because("stop_left_out", { limit, symbol, side, most })];
  }
  await broker.prime({ symbol, history: true });
  const [info, { currency, server_time }, entries] = await Promise.all([
    broker.checked.getSymbolInfo(symbol),
    broker.checked.getAccount(),
    entriesBeforeOrder(guard),
  ]);
  const day = await dayResult(guard, server_time, entries);
  const { bid, ask } = info;
  const each = orders.map((order) => {
    // Without a stop it may lose any amount, which its user has heard. It loses the spread as it fills, wherever that is.
    const [entry, end] = order.sl
      ? [entryPrice({ ...order, limit_price: order.stoplimit }, info), order.sl]
      : [ask, bid];
    return atStop(info, currency, entry, end, order.volume);
  });
  const stops = each.map(({ sl }) => sl);
  const sl = side === "BUY" ? Math.min(...stops) : Math.max(...stops);
  const loss = sum(each, (one) => one.loss);
  const volume = lotsOf(orders);
  const now = side === "BUY" ? bid : ask;
  const beyond = hasStop
    ? await dayLossAtStops(guard, currency, day, entries, { info, sl, loss, volume }, true)
    : await noRoomInDay(guard, currency, day, entries, info, { entry: now, volume, wrongAt: now, cost: loss });
  return beyond.length > 0 ? [...beyond, because("user_opens_beyond_day", { limit, most })] : [];
}
