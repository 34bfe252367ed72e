/*
 * Holds one fixed row against single filters, and sorts a handful of rows by a column with gaps.
 * Filters go through checkFilter before passes, because passes relies on the combinations that
 * checkFilter refuses never reaching it.
 */
import { expect, test } from "vitest";
import { checkFilter, passes, type ScreenFilter, sortedBy } from "./screener.ts";

const row = {
  rsi: 30,
  adx: 25,
  atr_pct: 0.3,
  change_pct: null,
  spread_points: 18,
  bid: 2350,
  rating_level: 3,
  rating: "buy",
  regime: "trending",
  direction: "up",
  strength: "moderate",
  ema_alignment: "bullish",
  price_vs_ema20: "above",
  price_vs_ema50: "above",
  price_vs_ema200: "n/a",
} as const;

// A boolean is the verdict of passes; a string is text that the error from checkFilter must
// contain. The null change_pct and the "n/a" average fail even where a comparison with a known
// value might succeed.
test.each<[ScreenFilter["field"], ScreenFilter["op"], ScreenFilter["value"], boolean | string]>([
  ["rsi", "lt", 30, false],
  ["rsi", "lte", 30, true],
  ["adx", "gt", 20, true],
  ["rating", "eq", "BUY", true],
  ["regime", "ne", "trending", false],
  ["price_vs_ema200", "ne", "above", false],
  ["change_pct", "lt", 5, false],
  ["rsi", "eq", "30", "filter on rsi: value must be a number"],
  ["regime", "lt", "ranging", "filter on regime: use eq or ne"],
  ["direction", "eq", 1, "filter on direction: value must be one of up, down, mixed"],
])("%s %s %s: %s", (field, op, value, expected) => {
  const screen = () => {
    checkFilter({ field, op, value });
    return passes(row, { field, op, value });
  };
  if (typeof expected === "string") expect(screen).toThrow(expected);
  else expect(screen()).toBe(expected);
});

test("a row without a value is the lowest, and equal ones keep their order", () => {
  // The index goes into bid, so the sorted bids tell which row went where, and whether the two
  // nulls and the two 2s kept their order.
  const rows = [null, -1, 2, null, 2].map((change_pct, bid) => ({ ...row, change_pct, bid }));
  const order = (way: "asc" | "desc") => sortedBy(rows, "change_pct", way).map(({ bid }) => bid);
  expect([order("desc"), order("asc")]).toEqual([
    [2, 4, 1, 0, 3],
    [0, 3, 1, 2, 4],
  ]);
});
