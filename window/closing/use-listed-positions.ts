import { useEffect, useMemo } from "react";
import { useTool } from "../base/data/use-tool.ts";
import { quoteStore } from "../candles/quote-store.ts";
import { type ListedPosition, withSwap } from "./position-rules.ts";

/** Prices always move a little; so many spreads away, a position's result is another one. */
const MOVED_SPREADS = 5;

/** Whether the price that is on the screen has left the one by which a position's result was read. */
function hasRunAway({ symbol, type, price_current }: ListedPosition): boolean {
  const quote = quoteStore.ofBroker(symbol);
  if (!quote) return false;
  const now = type === "BUY" ? quote.bid : quote.ask;
  return Math.abs(now - price_current) > MOVED_SPREADS * (quote.ask - quote.bid);
}

/** The account's open positions as the lists show them. */
export function useListedPositions(enabled = true) {
  const query = useTool("get_positions", undefined, 2000, enabled);
  const answered = query.data?.positions;
  const positions = useMemo(() => answered?.map(withSwap), [answered]);
  const { refresh } = query;
  // Whoever closes in the news goes by the results in the list: they follow a price that jumps at once.
  useEffect(() => {
    let isAsked = false;
    return quoteStore.subscribe(() => {
      if (isAsked || !positions?.some(hasRunAway)) return;
      isAsked = true;
      refresh();
    });
  }, [positions, refresh]);
  return { ...query, positions };
}

/** The account's waiting orders. They are read more seldom than `positions`, and at once when one of them has filled. */
export function useListedOrders(positions: readonly ListedPosition[] | undefined, everyMs: number, enabled = true) {
  const query = useTool("get_pending_orders", undefined, everyMs, enabled);
  const { refresh } = query;
  const orders = query.data?.orders;
  const filled = useMemo(() => {
    // A position keeps the ticket of the order that opened it.
    const tickets = new Set(positions?.map(({ ticket }) => ticket));
    return orders?.filter(({ ticket }) => tickets.has(ticket)).length ?? 0;
  }, [positions, orders]);
  useEffect(() => {
    if (filled > 0) refresh();
  }, [filled, refresh]);
  return query;
}
