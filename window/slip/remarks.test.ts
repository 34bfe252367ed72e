/*
 * Checks which remarks a preview keeps. Reasons made with `because` go into a bare preview, and
 * only the number of texts from `slipRemarks` is compared, so new wording breaks nothing here.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { SlipPreview } from "./preview.ts";
import { slipRemarks } from "./remarks.ts";

test("what came of earlier orders isn't told above what came of this one", () => {
  const absent = because("order_absent", { symbol: "XAUUSD", side: "BUY", count: 1, others: false });
  const preview = { why: [absent, because("no_stop_loss")] } as unknown as SlipPreview;
  expect([slipRemarks(preview, false).length, slipRemarks(preview, true).length]).toEqual([2, 1]);
});

test("an order that waits at the same price is told once, also where an AI has just placed it", () => {
  const symbol = "XAUUSD";
  const limit = { type: "BUY_LIMIT", volume: 0.05, tickets: [7], prices: [4842] };
  const condition = { type: "price_below", level: 4840 } as const;
  const set = { id: 1, condition, order: { side: "BUY", type: "market", volume: 0.05 } } as const;
  const why = [
    because("adds_to_held", { symbol, orders: [limit] }),
    because("adds_to_conditional", { symbol, orders: [set] }),
  ];
  // A sent price of 4842 matches the waiting BUY_LIMIT, so `adds_to_held` goes. The condition
  // price_below 4840 matches the conditional order, so `adds_to_conditional` goes. 4830 matches
  // neither, and both stay.
  const sent = (also: object) => ({ about: { side: "BUY", type: "limit" }, volume: 0.05, ...also });
  const told = (...also_sent: object[]) => slipRemarks({ why, also_sent } as unknown as SlipPreview, false).length;
  expect([told(), told(sent({ price: 4842 })), told(sent({ condition })), told(sent({ price: 4830 }))]).toEqual([
    2, 1, 1, 2,
  ]);
});
