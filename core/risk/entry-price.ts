import type { SymbolInfo } from "../bridge/records.ts";
import type { NewOrder } from "./previews/new-order.ts";

/** Where the order would enter. 0 for a pending order without its price, which is refused anyway. */
export function entryPrice(
  order: Pick<NewOrder, "type" | "side" | "price" | "limit_price">,
  info: Pick<SymbolInfo, "bid" | "ask">,
): number {
  if (order.type === "market") return order.side === "BUY" ? info.ask : info.bid;
  return (order.type === "stop_limit" ? order.limit_price : order.price) ?? 0;
}
