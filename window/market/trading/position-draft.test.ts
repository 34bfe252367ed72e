/*
 * Checks which kind of order a planned entry becomes at a bid of 2000 and an ask of 2000.03, for a
 * drawing and for an entry zone, which goes through the same function.
 */
import { expect, test } from "vitest";
import { positionDrawingToOrder, zoneToOrder } from "./position-draft.ts";

// With a level of 10, the entry must lie more than 9.5 points, or 0.095, from its price: a Buy at
// 1999.93 is 0.10 below the ask and can wait, one at 1999.94 is 0.09 below it and can't.
test.each([
  ["BUY", 1999.99, 0, "limit"],
  ["BUY", 2000, 0, "market"],
  ["BUY", 2000.03, 0, "market"],
  ["BUY", 2000.04, 0, "stop"],
  ["SELL", 2000.04, 0, "limit"],
  ["SELL", 2000.03, 0, "market"],
  ["SELL", 1999.99, 0, "stop"],
  ["BUY", 1999.93, 10, "limit"],
  ["BUY", 1999.94, 10, "market"],
  ["SELL", 1999.9, 10, "stop"],
  ["SELL", 1999.91, 10, "market"],
] as const)("a %s at %d, with %i points between price and orders, is a %s order", (side, entry, stops_level, type) => {
  const price = { bid: 2000, ask: 2000.03, point: 0.01, stops_level };
  const order = positionDrawingToOrder({ side, entry, stop: 1, target: 2 }, price);
  expect(order).toEqual({ side, type, price: type === "market" ? undefined : entry, sl: 1, tp: 2 });
});

// 2000.02 lies inside the spread, where no order waits, so the entry is only told in `insteadOf`.
test.each([
  ["SELL", 2002, { type: "limit", price: 2002 }],
  ["BUY", 1998, { type: "limit", price: 1998 }],
  ["BUY", 2000.02, { type: "market", insteadOf: { price: 2000.02, risk: 0 } }],
] as const)("a zone's %s enters where its card says, %d", (side, entry_price, order) => {
  const zone = { entry_price, suggested_sl: 1, suggested_tp: 2 };
  const price = { bid: 2000, ask: 2000.03, point: 0.01, stops_level: 0 };
  expect(zoneToOrder(zone, side, price)).toEqual({ side, ...order, sl: 1, tp: 2 });
});
