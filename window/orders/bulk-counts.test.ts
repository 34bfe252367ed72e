/*
 * Checks the counts by permission, level and side on a small list made up of sells only.
 */
import { expect, test } from "vitest";
import type { ListedOrder, ListedPosition } from "../closing/position-rules.ts";
import { bulkCounts } from "./bulk-counts.ts";

test("only what may be managed counts, of the side that the list shows", () => {
  const entry = (type: string, sl: number, tp: number, own = true) => ({ type, sl, tp, own });
  const scope = {
    positions: [entry("SELL", 1, 1), entry("SELL", 1, 0), entry("SELL", 1, 1, false)] as ListedPosition[],
    orders: [entry("SELL_LIMIT", 0, 1), entry("SELL_STOP_LIMIT", 0, 0)] as ListedOrder[],
    can: ({ own }: ListedPosition) => own === true,
    canOrder: () => true,
  };
  // The third position isn't own and drops out. One position and one order have a target, two
  // positions a stop.
  expect(bulkCounts(scope)).toMatchObject({ tp: 2, sl: 2, pending: 2 });
  expect(bulkCounts(scope).ofType("SELL_LIMIT")).toBe(1);
  // Every entry is a sell, so nothing is left.
  expect(bulkCounts({ ...scope, side: "BUY" })).toMatchObject({ tp: 0, sl: 0, pending: 0 });
});
