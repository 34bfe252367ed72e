/*
 * Checks when a market order's slip is told that the price has moved, and what the order would
 * then bring. Each case sets a preview against a later quote: `movedPrice` gives undefined while
 * the move is small, otherwise the new price with the results at stop and target. For a grid,
 * those results start from the totals of all its orders.
 */
import { expect, test } from "vitest";
import { gold } from "../../core/analysis/sample-account.ts";
import { movedPrice } from "./moved-price.tsx";
import type { SlipPreview } from "./preview.ts";

const about = { action: "open", symbol: "XAUUSD", side: "BUY", type: "market" };
const quoted = { bid: 4815, ask: 4815.2 };
/**
 * The spread of 0.2 tolerates a move of about 1.0, five times as much. The stop lies 10 away, so a
 * move against the order of more than 2, a fifth of that, also counts.
 */
const buy = { about, ...quoted, entry_price: 4815.2, sl: 4805.2, value_per_1_price_move: 10 };

// A buy is judged by the ask: at 4835.2 the stop at 4805.2 is 30 away, which at 10 per unit of
// price makes -300. A grid's totals shift only by its market order: 20 worse at 10 per unit turns
// -200 into -400. In the last case the limit at 4810 is passed, so its -496 leaves the total of
// -1388, and the better entry adds 100: -792.
test.each([
  ["a price that moves as prices do", buy, { bid: 4815.9, ask: 4816.1 }, undefined],
  ["a price that has run away", buy, { bid: 4835, ask: 4835.2 }, { price: 4835.2, atStop: -300 }],
  ["a loss that has grown behind a wide spread", buy, { bid: 4813.6, ask: 4817.6 }, { price: 4817.6, atStop: -124 }],
  ["a wide spread alone", buy, { bid: 4811.9, ask: 4815.9 }, undefined],
  [
    "a price that has run away and a wide spread, far from the stop",
    { ...buy, sl: 4715.2 },
    { bid: 4825, ask: 4828 },
    { price: 4828, atStop: -1128 },
  ],
  [
    "a price that moves as prices do, without a spread at the preview",
    { ...buy, bid: 4815.2 },
    { bid: 4815.4, ask: 4815.5 },
    undefined,
  ],
  [
    "a sell, judged by the bid",
    { ...buy, about: { ...about, side: "SELL" }, sl: 4825.2 },
    { bid: 4800.2, ask: 4800.4 },
    { price: 4800.2, atStop: -250 },
  ],
  [
    "a gain that has shrunk",
    { ...buy, sl: 0, tp: 4819.2 },
    { bid: 4816, ask: 4816.2 },
    { price: 4816.2, atTarget: 30 },
  ],
  [
    "a price beyond the target",
    { ...buy, sl: 0, tp: 4819.2 },
    { bid: 4819.2, ask: 4819.4 },
    { price: 4819.4, atTarget: -2, passed: "take profit" },
  ],
  ["a price beyond the stop", buy, { bid: 4800, ask: 4800.2 }, { price: 4800.2, atStop: 50, passed: "stop loss" }],
  ["an order without a stop", { ...buy, sl: 0 }, { bid: 4835, ask: 4835.2 }, { price: 4835.2 }],
  [
    "an order that waits for its price",
    { ...buy, about: { ...about, type: "limit" } },
    { bid: 4835, ask: 4835.2 },
    undefined,
  ],
  [
    "a grid whose first order is one at the market",
    {
      about: { ...about, action: "grid", type: "limit" },
      ...quoted,
      legs: [
        { type: "market", price: 4815.2, volume: 0.1, tp: 4855.2 },
        { type: "limit", price: 4810, volume: 0.1, tp: 4850 },
      ],
      loss_if_all_sl: -200,
      profit_if_all_tp: 800,
    },
    { bid: 4835, ask: 4835.2 },
    { price: 4835.2, atStop: -400, atTarget: 600 },
  ],
  [
    "a grid of which the price has passed an order: the broker refuses that one",
    {
      about: { ...about, action: "grid", type: "limit" },
      ...quoted,
      legs: [
        { n: 1, type: "market", price: 4815.2, volume: 0.1, sl: 4785.2 },
        { n: 2, type: "limit", price: 4810, volume: 0.2, sl: 4785.2, loss_if_sl: -496 },
        { n: 3, type: "limit", price: 4800, volume: 0.4, sl: 4785.2, loss_if_sl: -592 },
      ],
      loss_if_all_sl: -1388,
    },
    { bid: 4805, ask: 4805.2 },
    { price: 4805.2, atStop: -792 },
  ],
])("%s", (_, preview, quote, moved) => {
  const found = movedPrice(preview as Partial<SlipPreview> as SlipPreview, gold(quote), "USD");
  const { atStop, atTarget } = found ?? {};
  // Rounding removes floating-point residue, and a result that is absent stays absent, so the
  // cases also check which results are left out.
  const rounded = {
    ...(atStop && { atStop: Math.round(atStop) }),
    ...(atTarget && { atTarget: Math.round(atTarget) }),
  };
  expect(found && { ...found, ...rounded }).toEqual(moved);
});

// The worth of 20,000 / 1.2 was told at a bid of 1.2, so at the stop of 1.15 it becomes 20,000 /
// 1.15. Scaling from the later bid of 1.2045 instead would be off by more than 3 euros, which the
// two decimals compared here would catch.
test("where a unit of price is worth less the higher it stands, the results go by the price at which its worth was told", () => {
  const euro = { symbol: "EURUSD", currency_base: "EUR", currency_profit: "USD" };
  const preview = { about: { ...about, ...euro }, bid: 1.2, ask: 1.2001, entry_price: 1.2001, sl: 1.15 };
  const quote = gold({ ...euro, bid: 1.2045, ask: 1.2046 });
  const worth = { value_per_1_price_move: 20_000 / 1.2 };
  const moved = movedPrice({ ...preview, ...worth } as Partial<SlipPreview> as SlipPreview, quote, "EUR");
  expect(moved?.atStop).toBeCloseTo((-0.0546 * 20_000) / 1.15, 2);
});
