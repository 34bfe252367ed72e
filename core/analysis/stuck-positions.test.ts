/*
 * Checks the order, distances, ages and totals that stuckPositions gives for a fixed clock, and
 * its summary of an empty account.
 */
import { expect, test } from "vitest";
import { position } from "./sample-account.ts";
import { stuckPositions } from "./stuck-positions.ts";

const DAY = 86_400;

test("the largest loss comes first, with its distance in the symbol's own decimals", () => {
  // The first opens a day after the clock's day 10, and its age is held at 0 instead of -1.
  const open = [
    position("BUY", 1, 2000, { price_current: 2001.5, profit: 150, time: 11 * DAY }),
    position("SELL", 1, 1.085, { symbol: "EURUSD", price_current: 1.08734, profit: -234, swap: -6, time: 2.5 * DAY }),
  ];
  const digits = new Map(Object.entries({ XAUUSD: 2, EURUSD: 5 }));
  // Floating includes swap: -234 - 6 = -240. The average age, 7.5 / 2 = 3.75, is rounded to 3.8.
  expect(stuckPositions(open, 10 * DAY, digits)).toMatchObject({
    positions: [
      { distance: -0.00234, floating: -240, days_open: 7.5 },
      { distance: 1.5, floating: 150, days_open: 0 },
    ],
    summary: {
      open: 2,
      losing: 1,
      floating_losing: -240,
      swap_total: -6,
      older_than_7_days: 1,
      oldest_days: 7.5,
      average_days: 3.8,
    },
  });
});

test("without positions everything is 0", () => {
  // The set collapses equal values, so one average left as NaN would show.
  expect(new Set(Object.values(stuckPositions([], 0, new Map()).summary))).toEqual(new Set([0]));
});
