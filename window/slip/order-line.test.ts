import { expect, test } from "vitest";
import { sentLine } from "./order-line.ts";

test.each([
  ["a market order", { type: "market", order: "BUY MARKET 0.1 XAUUSD" }, "BUY MARKET 0,10 XAUUSD"],
  [
    "a waiting one",
    { type: "limit", order: "BUY LIMIT 0.1 XAUUSD", price: 2340.5 },
    "BUY LIMIT 0,10 XAUUSD @ 2.340,50",
  ],
  [
    "a conditional one",
    { type: "market", order: "BUY MARKET 0.1 XAUUSD", condition: { type: "price_above", level: 2400 } as const },
    "BUY MARKET 0,10 XAUUSD bila harga di atas 2400",
  ],
  ["a grid", { type: "limit", order: "GRID BUY LIMIT 3 orders XAUUSD" }, "Grid Buy Limit, 3 order, XAUUSD"],
])("%s that was sent or set is named with what it waits for", (_, { type, ...figures }, line) => {
  const about = { action: "open", symbol: "XAUUSD", side: "BUY", type };
  expect(sentLine({ entry: "a", about, ...figures })).toBe(line);
});
