/*
 * Checks which orders of a new-order slip are told as passed at a fixed quote, for the legs of a
 * grid and for a single order.
 */
import { expect, test } from "vitest";
import { passedOrders } from "./passed-orders.tsx";
import type { SlipPreview } from "./preview.ts";

const quote = { bid: 4800, ask: 4801 };
const legs = [
  { n: 1, type: "market", price: 4810 },
  { n: 2, type: "limit", price: 4801 },
  { n: 3, type: "limit", price: 4800.5 },
];

// A buy limit counts from the ask down to its own price: at ask 4801, the leg at 4801 is passed
// and the one at 4800.5 still waits. Leg 1 is skipped as a market order.
test.each([
  ["a grid's first limit order", { side: "BUY" }, { legs }, [2]],
  ["a sell limit", { side: "SELL", type: "limit" }, { entry_price: 4800 }, [1]],
  ["a sell limit that still waits", { side: "SELL", type: "limit" }, { entry_price: 4800.5 }, []],
  ["a buy stop", { side: "BUY", type: "stop" }, { entry_price: 4801 }, [1]],
  ["a sell stop that still waits", { side: "SELL", type: "stop" }, { entry_price: 4799 }, []],
  ["the trigger of a stop-limit", { side: "BUY", type: "stop_limit" }, { trigger_price: 4800, entry_price: 4790 }, [1]],
  ["an order at the market", { side: "BUY", type: "market" }, { entry_price: 4810 }, []],
])("%s", (_, about, preview, passed) => {
  expect(passedOrders({ about, ...preview } as unknown as SlipPreview, quote)).toEqual(passed);
});

test("an order that may have left is none that the broker will refuse", () => {
  // Leg 2 would be told too, but n up to 2 is skipped.
  const preview = { about: { side: "BUY" }, legs: [...legs, { n: 4, type: "limit", price: 4802 }] };
  expect(passedOrders(preview as unknown as SlipPreview, quote, 2)).toEqual([4]);
});
