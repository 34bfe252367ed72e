import type { ListedOrder, ListedPosition } from "../closing/position-rules.ts";

export interface BulkScope {
  positions: readonly ListedPosition[];
  orders: readonly ListedOrder[];
  /** Whether the program may manage it. */
  can(position: ListedPosition): boolean;
  canOrder(order: ListedOrder): boolean;
  /** Only this side; both without it. */
  side?: "BUY" | "SELL";
}

/** How much each action on a whole list would touch. */
export function bulkCounts({ positions, orders, can, canOrder, side }: BulkScope) {
  const isSide = ({ type }: { type: string }) => !side || side === (type.startsWith("SELL") ? "SELL" : "BUY");
  const waiting = orders.filter((order) => canOrder(order) && isSide(order));
  const all = [...positions.filter((position) => can(position) && isSide(position)), ...waiting];
  return {
    tp: all.filter(({ tp }) => tp > 0).length,
    sl: all.filter(({ sl }) => sl > 0).length,
    pending: waiting.length,
    ofType: (type: string) => waiting.filter((order) => order.type === type).length,
  };
}
