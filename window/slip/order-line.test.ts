import { expect, test } from "vitest";
import { sentLine } from "./order-line.ts";
import type { SlipPreview } from "./preview.ts";

test.each([
  ["a market order", { type: "market", order: "BUY MARKET 0.1 XAUUSD" }, "BUY MARKET 0,10 XAUUSD"],
  ["a waiting one", { type: "limit", order: "BUY LIMIT 0.1 XAUUSD" }, "BUY LIMIT 0,10 XAUUSD @ 2.340,50"],
  [
    "one with a trigger",
    { type: "stop_limit", order: "BUY STOP LIMIT 0.1 XAUUSD", trigger_price: 2360 },
    "BUY STOP LIMIT 0,10 XAUUSD @ 2.360,00",
  ],
])("%s that was sent is named with the price at which it waits", (_, { type, ...figures }, line) => {
  const about = { action: "open", symbol: "XAUUSD", side: "BUY", type };
  expect(sentLine({ about, entry_price: 2340.5, ...figures } as SlipPreview)).toBe(line);
});
