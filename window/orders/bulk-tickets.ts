import type { ListedOrder, ListedPosition } from "../closing/position-rules.ts";

type Entry = ListedPosition | ListedOrder;

export interface BulkScope {
  /** Whose stops and targets are shown. */
  entries: readonly Entry[];
  orders: readonly ListedOrder[];
  /** Whether the program may manage it. */
  can(entry: Entry): boolean;
}

const ticketsOf = (entries: readonly Entry[]) => entries.map(({ ticket }) => ticket);

/** What each action on a whole list touches. */
export function bulkTickets({ entries, orders, can }: BulkScope) {
  const managed = entries.filter(can);
  const waiting = orders.filter(can);
  return {
    tp: ticketsOf(managed.filter(({ tp }) => tp > 0)),
    sl: ticketsOf(managed.filter(({ sl }) => sl > 0)),
    pending: ticketsOf(waiting),
    ofType: (type: string) => ticketsOf(waiting.filter((order) => order.type === type)),
  };
}
