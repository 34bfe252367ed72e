import { expect, test } from "vitest";
import { positionDrawingToOrder } from "./position-draft.ts";

test.each([
  ["BUY", 1999.98, 3, "market"],
  ["BUY", 1999.91, 3, "limit"],
  ["BUY", 2000.15, 3, "stop"],
  ["BUY", 2000.15, 6, "market"],
  ["SELL", 2000.12, 3, "limit"],
  ["SELL", 1999.88, 3, "stop"],
] as const)("a %s at %d with a spread of %i is a %s order", (side, entry, spread, type) => {
  const quote = { symbol: "XAUUSD", bid: 2000, ask: 2000.03, spread };
  const draft = positionDrawingToOrder({ side, entry, stop: 1, target: 2 }, { quote, point: 0.01 });
  expect(draft).toEqual({ side, type, price: type === "market" ? undefined : entry, sl: 1, tp: 2 });
});
