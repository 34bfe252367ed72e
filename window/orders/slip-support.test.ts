/*
 * Pins down the small pure helpers behind the order slip: decimals, wording of levels and steps,
 * the step count of a bundle, the floating profit levels and the patch for quick orders. They are
 * called directly with bare values, so nothing is rendered.
 */
import { expect, test } from "vitest";
import { FLOAT_LEVELS_DEFAULT, floatLevelOf } from "./float-levels.ts";
import { quickOrderPatch } from "./quick-settings.ts";
import type { Level, SlipPreview } from "./slip-preview.ts";
import { bundleStepCount, levelChangeText, slipDigits, stepLabel } from "./slip-support.ts";

/**
 * The cast lets a case name just the fields that its helper reads.
 */
const preview = (figures: object) => figures as SlipPreview;

// In the third row spread_cost is not a price field and 2350 has no decimals, so the minimum of 2
// holds; the last has nine and is capped at 8.
test.each([
  [{ entry_price: 1.08512, sl: 1.08 }, 5],
  [{ sl: { from: 0, to: 2340.125 }, tp: null }, 3],
  [{ bid: 2350, spread_cost: 0.0001 }, 2],
  [{ price_now: 0.123456789 }, 8],
])("prices of %o are shown with %i decimals", (figures, digits) => {
  expect(slipDigits(preview(figures))).toBe(digits);
});

test.each<[Level, string]>([
  [2340.5, "2.340,50"],
  [0, "Tidak dipasang"],
  [null, "Tidak dipasang"],
  [{ from: 0, to: 2340.5 }, "Tidak dipasang menjadi 2.340,50"],
  [{ from: 2368, to: 0 }, "2.368,00 menjadi Tidak dipasang"],
  [{ from: 2368, to: 2368 }, "2.368,00"],
])("the level %o reads %s", (level, text) => {
  expect(levelChangeText(level, 2)).toBe(text);
});

// From 100 on, a number after "order" is read as a ticket.
test.each([
  ["order 7", "Order ke-7"],
  ["order 100", "Order #100"],
  ["position 11", "Posisi #11"],
  ["positions 11, 12", "Posisi #11, #12"],
  ["close all", "close all"],
])("the step %s reads %s", (step, text) => {
  expect(stepLabel(step)).toBe(text);
});

// Steps count only beside a grid or bulk action.
test("a bundle has as many steps as it sends requests", () => {
  expect(bundleStepCount(preview({ legs: [{}, {}, {}] }))).toBe(3);
  expect(bundleStepCount(preview({ bulk_action: "clear_sl", steps: ["position 1"] }))).toBe(1);
  expect(bundleStepCount(preview({ bulk_action: "clear_sl" }))).toBe(0);
  expect(bundleStepCount(preview({ steps: ["position 1"] }))).toBe(0);
});

// A loss counts by its size: 0.6 of 500 is 0.12 percent.
test.each([
  [-0.6, 500, 2],
  [0.3, 100, 3],
  [0.01, 10_000, 1],
  [60, 10_000, 4],
  [5, 0, 0],
  [0, 500, 0],
])("a floating %d on a balance of %d is of level %i", (profit, balance, level) => {
  expect(floatLevelOf(profit, balance, FLOAT_LEVELS_DEFAULT)).toBe(level);
});

test("choosing a quick mode settles both settings behind it, and that it was chosen", () => {
  expect(quickOrderPatch({ mode: "slip" })).toEqual({ quickBeast: false, oneClick: false, beastSeen: true });
  expect(quickOrderPatch({ limit: 20, ageSec: 5 })).toEqual({ beastLimit: 20, beastAgeSec: 5 });
});
