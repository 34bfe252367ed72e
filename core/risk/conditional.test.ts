/*
 * Checks the limits that the guard works out for the expert's conditional orders: the day's loss
 * in the account's currency, and the trading hours in minutes after midnight, where a start later
 * than the end runs past midnight.
 */
import { expect, test } from "vitest";
import { paperGuard } from "./paper-account.ts";

test("the expert's limits for conditional orders refuse what can't be converted", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50, trading_hours_wib: "22:00-06:30" });
  // In cents, 50 USD are 5000.
  paper.account.currency = "USC";
  expect(await guard.condGuard()).toMatchObject({ dry: 0, day_loss: 5000, risk_trade: 0, h_from: 1320, h_to: 390 });
  paper.account.currency = "SEK";
  expect(await guard.condGuard()).toMatchObject({ day_loss: -1 });
});

// Three orders of an hour that takes two: the second has to be an hour old before there is room.
test.each([
  [null, "13:00", [825, 780]],
  ["08:00-17:00", "13:00", [825, 1020]],
  ["08:00-13:20", "13:00", [480, 780]],
  ["22:00-14:00", "13:00", [825, 840]],
  ["13:00-13:20", "13:00", [779, 780]],
  ["13:10-20:00", "13:00", [825, 1200]],
])(
  "while the hour's orders are used up, the expert's hours %s begin at %s only with room",
  async (hours, at, range) => {
    const { guard, clock } = paperGuard({ max_orders_per_hour: 2, trading_hours_wib: hours });
    const usual = await guard.condGuard();
    const now = Date.parse(`2026-01-06T${at}:00+07:00`);
    for (const ago of [50, 15.5, 5]) {
      // Each order is recorded at its own time: 12:10, 12:44:30 and 12:55. The second turns an
      // hour old at 13:44:30, so room begins at the next full minute, 13:45 or 825.
      clock.now = now - ago * 60_000;
      guard.sent.add();
    }
    clock.now = now;
    expect(await guard.condGuard()).toMatchObject({ h_from: range[0], h_to: range[1] });
    clock.now += 45 * 60_000;
    expect(await guard.condGuard()).toEqual(usual);
  },
);
