/*
 * Checks which tickets each bulk action gets, with one entry that may not be managed.
 */
import { expect, test } from "vitest";
import type { ListedOrder, ListedPosition } from "../closing/position-rules.ts";
import { bulkTickets } from "./bulk-tickets.ts";

test("only what is shown and may be managed is touched", () => {
  const entry = (ticket: number, type: string, sl: number, tp: number, own = true) => ({ ticket, type, sl, tp, own });
  const scope = {
    entries: [entry(1, "SELL", 9, 9), entry(2, "BUY", 9, 0), entry(3, "SELL", 9, 9, false)] as ListedPosition[],
    orders: [entry(4, "SELL_LIMIT", 0, 9), entry(5, "SELL_STOP_LIMIT", 0, 0)] as ListedOrder[],
    can: ({ own }: { own?: boolean }) => own === true,
  };
  // Ticket 3 isn't own. Order 4 has a target too, but only `entries` feed `tp` and `sl`, so it
  // shows up under `pending` alone.
  expect(bulkTickets(scope)).toMatchObject({ tp: [1], sl: [1, 2], pending: [4, 5] });
  expect(bulkTickets(scope).ofType("SELL_LIMIT")).toEqual([4]);
});
