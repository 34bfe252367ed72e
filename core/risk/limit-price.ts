import { NOISE } from "../analysis/round.ts";
import type { PendingOrder } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";

/**
 * Where a stop-limit order enters once its trigger is reached; undefined for other orders, which enter at their price. The
 * terminal tells only the trigger, so it is null unless this program sent the order and nobody has moved that since. Only a
 * limit price that was moved alone, by hand in MetaTrader, goes unnoticed.
 */
export function limitPriceOf(
  guard: TradeGuard,
  { ticket, type, price_open }: Pick<PendingOrder, "ticket" | "type" | "price_open">,
): number | null | undefined {
  if (!String(type).endsWith("STOP_LIMIT")) return undefined;
  const { accountKey } = guard.opts;
  const { price, stoplimit } = guard.audit.askedWith(accountKey ?? "", [ticket]).get(ticket) ?? {};
  return price && stoplimit && Math.abs(price - price_open) < NOISE ? stoplimit : null;
}
