/*
 * Gives widerSpread a preview and a later quote per row, and checks whether it tells a cost, a
 * stop-out or nothing at all.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { SlipPreview } from "./preview.ts";
import { widerSpread } from "./wider-spread.tsx";

const about = { action: "open", symbol: "XAUUSD", side: "SELL", type: "stop" };
/**
 * A spread of 0.6, so a cost is told above the greater of 0.6 × 2 = 1.2 and 4800 × 0.0001 = 0.48.
 * A spread of 0.9 tells none, and 1.5 tells 1.5 × 10 = 15.
 */
const quoted = { bid: 4800, ask: 4800.6 };
const sellStop = { ...quoted, about, entry_price: 4770, sl: 4772, spread_cost: 6, value_per_1_price_move: 10 };
/**
 * The `to` values count: 4770 to 4772 is 2, within a spread of 3, though the old stop was 20 away.
 * Without `spread_cost`, no cost is told.
 */
const change = {
  ...quoted,
  about: { ...about, action: "modify_order" },
  price: { from: 4770, to: 4770 },
  sl: { from: 4790, to: 4772 },
};
const leg = { n: 1, volume: 0.1, tp: null };

test.each([
  ["a spread that breathes", sellStop, 0.9, { stopsOut: false }],
  ["one that costs more", sellStop, 1.5, { cost: 15, stopsOut: false }],
  ["one that reaches the stop", sellStop, 3, { cost: 30, stopsOut: true }],
  ["one that was next to nothing, and is a few points", { ...sellStop, ask: 4800 }, 0.2, { stopsOut: false }],
  ["a narrower one", sellStop, 0.3, undefined],
  [
    "one that the preview has warned of",
    { ...sellStop, why: [because("stop_inside_spread", { spread: 2 })] },
    3,
    { cost: 30, stopsOut: false },
  ],
  ["an order at the market", { ...sellStop, about: { ...about, type: "market" } }, 3, { cost: 30, stopsOut: false }],
  ["a waiting order whose stop is changed", change, 3, { stopsOut: true }],
  [
    "a grid with a waiting order",
    {
      ...quoted,
      about: { ...about, action: "grid" },
      legs: [
        { ...leg, type: "market", price: 4800, sl: 4830 },
        { ...leg, type: "limit", price: 4828, sl: 4830 },
      ],
    },
    3,
    { stopsOut: true },
  ],
])("%s", (_, preview, spread, told) => {
  const found = widerSpread(preview as Partial<SlipPreview> as SlipPreview, { bid: 4800, ask: 4800 + spread });
  // A missing cost leaves no key, and rounding drops what floating point adds to the spread.
  expect(found && { stopsOut: found.stopsOut, ...(found.cost && { cost: Math.round(found.cost) }) }).toEqual(told);
});
