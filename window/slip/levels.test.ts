/*
 * Checks how many decimals a preview's prices get, and how a level or its change is worded.
 */
import { expect, test } from "vitest";
import { levelChangeText, slipDigits } from "./levels.ts";
import type { Level, SlipPreview } from "./preview.ts";

// Without a symbol the figures decide, between 2 and 8 decimals: nine are cut to 8, and
// `spread_cost` isn't among the price fields, so its four don't count.
test.each([
  [{ entry_price: 1.08512, sl: 1.08 }, 5],
  [{ sl: { from: 0, to: 2340.125 }, tp: null }, 3],
  [{ bid: 2350, spread_cost: 0.0001 }, 2],
  [{ price_now: 0.123456789 }, 8],
  [{ new_sl: 1.19186, new_tp: null }, 5],
  [{ legs: [{ price: 1.2, sl: 1.19855 }, { price: 1.1995 }] }, 5],
  [{ break_even: { when_price_reaches: 1.19945, stop_moves_to: 1.198 }, trailing: "off" }, 5],
])("prices of %o are shown with %i decimals", (figures, digits) => {
  expect(slipDigits({ about: {}, ...figures } as SlipPreview)).toBe(digits);
});

// Zero and null both mean no level, but a change from a price to 0 reads as a removal.
test.each<[Level, string]>([
  [2340.5, "2.340,50"],
  [0, "Tidak dipasang"],
  [null, "Tidak dipasang"],
  [{ from: 0, to: 2340.5 }, "Tidak dipasang menjadi 2.340,50"],
  [{ from: 2368, to: 0 }, "2.368,00 dihapus"],
  [{ from: 2368, to: 2368 }, "2.368,00"],
])("the level %o reads %s", (level, text) => {
  expect(levelChangeText(level, 2)).toBe(text);
});
