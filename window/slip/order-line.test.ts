/*
 * Checks how orders are named in Indonesian, and that a symbol's decimals, once known, go before
 * those of the figures.
 */
import { expect, test } from "vitest";
import { queries } from "../base/data/questions.ts";
import { slipDigits } from "./levels.ts";
import { orderLine, sentLine } from "./order-line.ts";
import type { SlipPreview } from "./preview.ts";

// Lots and prices are formatted as 0,10 and 2.340,50, but the level of a condition stays as it was
// given: 2400.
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

// The steps depend on their order, since answers stay in the shared query cache: the first line
// must be read before any answer for USTEC is there, and falls back to two decimals.
test("a price has the decimals of its symbol, once its broker has told them", () => {
  const order = "CANCEL BUY_LIMIT 0.1 USTEC at 27725 (ticket 5)";
  expect(orderLine({ order })).toBe("Batalkan BUY LIMIT 0,10 lot USTEC di 27.725,00");
  queries.setQueryData(["get_symbol_info", "{}", "A"], { data: { symbol: "USTEC", digits: 1 } });
  expect(orderLine({ order })).toBe("Batalkan BUY LIMIT 0,10 lot USTEC di 27.725,0");
  expect(slipDigits({ about: { symbol: "USTEC" }, sl: 27700 } as SlipPreview)).toBe(1);
  // The price has five decimals of its own, yet the symbol's single one wins.
  expect(slipDigits({ about: { symbol: "USTEC" }, entry_price: 27700.03333 } as SlipPreview)).toBe(1);

  const tell = (account: string, digits: number) =>
    queries.setQueryData(["get_symbol_info", "{}", account], { data: { symbol: "USTEC", digits } });
  // Account A answers last with 1, yet two decimals are expected: the latest answer doesn't simply
  // replace what another account's broker told.
  for (const [account, digits] of [
    ["B", 2],
    ["A", 1],
  ] as const)
    tell(account, digits);
  expect(orderLine({ order })).toBe("Batalkan BUY LIMIT 0,10 lot USTEC di 27.725,00");
});
