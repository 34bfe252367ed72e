import { expect, test } from "vitest";
import { paperGuard } from "./paper-account.ts";

test("the expert's limits for conditional orders refuse what can't be converted", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50, trading_hours_wib: "22:00-06:30" });
  paper.account.currency = "USC";
  expect(await guard.condGuard()).toMatchObject({ dry: 0, day_loss: 5000, risk_trade: 0, h_from: 1320, h_to: 390 });
  paper.account.currency = "SEK";
  expect(await guard.condGuard()).toMatchObject({ day_loss: -1 });
});
