/*
 * Pins which hours get ranked as the number of trades grows, and on which clocks they are told.
 */
import { expect, test } from "vitest";
import type { BreakdownGroup } from "../analysis/performance/breakdown.ts";
import { bestTimes } from "./best-times.ts";

const group = (name: string, trades: number, net_profit: number): BreakdownGroup => ({
  ...{ group: name, trades, net_profit, wins: 0, losses: trades, win_rate_pct: 0 },
  ...{ average_profit: 0, profit_factor: null, average_hold_minutes: null },
});

/**
 * The single symbol group carries the total that decides the minimum, so it can differ from what
 * the hours add up to.
 */
function timesOf(total: number, hour: BreakdownGroup[], offset = 3) {
  const session = [group("Late (21-24 UTC)", total, 1)];
  return bestTimes({ symbol: [group("XAUUSD", total, 1)], side: [], magic: [], weekday: [], session, hour }, offset);
}

/**
 * The first has the highest profit but four trades, one too few once five are needed.
 */
const [lucky, steady, poor] = [group("01:00", 4, 90), group("22:00", 5, 10), group("23:00", 9, -5)];

test.each<[string, number, BreakdownGroup[], string[]]>([
  ["of 49 trades every hour counts", 49, [lucky, steady, poor], ["01:00", "22:00", "23:00"]],
  ["of 50 an hour needs five", 50, [lucky, steady, poor], ["22:00", "23:00"]],
  ["unless none has five", 50, [lucky], ["01:00"]],
])("%s", (_, total, hours, ranked) => {
  const { best_hours, worst_hour } = timesOf(total, hours);
  expect(best_hours.map(({ server }) => server)).toEqual(ranked);
  // A lone ranked hour is the best one, so no worst hour is told.
  expect(worst_hour?.net_profit).toBe(ranked.length > 1 ? -5 : undefined);
});

test("hours come in the three Indonesian clocks, or in the broker's when that is half an hour off", () => {
  const whole = timesOf(9, [steady]);
  // 22:00 at UTC+3 is 19:00 UTC, thus 02:00 at UTC+7.
  expect(whole.best_hours).toMatchObject([{ wib: "02:00", wita: "03:00", wit: "04:00" }]);
  expect(whole.best_session?.wib).toBe("04-07 WIB");
  expect(timesOf(9, [steady], 5.5).best_hours).toEqual([
    { server: "22:00", trades: 5, net_profit: 10, win_rate_pct: 0 },
  ]);
});
