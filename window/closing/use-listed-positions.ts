import { useEffect, useMemo } from "react";
import { useTool } from "../base/data/use-tool.ts";
import { type ListedPosition, withSwap } from "./position-rules.ts";

/** The account's open positions as the lists show them. */
export function useListedPositions(enabled = true) {
  const query = useTool("get_positions", undefined, 2000, enabled);
  const answered = query.data?.positions;
  const positions = useMemo(() => answered?.map(withSwap), [answered]);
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
