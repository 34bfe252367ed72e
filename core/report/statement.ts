/*
 * Works out the figures of one calendar month from an account's deals. The steps are generators
 * whose yields are passed on, so the caller must run `monthFigures` to its end to get the record.
 */
import { breakdownTrades } from "../analysis/performance/breakdown.ts";
import { closedTradeSteps, tally } from "../analysis/performance/closed-trades.ts";
import { extremes, performanceSteps } from "../analysis/performance/summary.ts";
import type { Deal } from "../bridge/records.ts";
import { daysDifferFromCloses } from "./charged-apart.ts";
import { shortHistory } from "./short-history.ts";

/** Such as 2026-03, on the broker's clock. */
export function monthBefore(time: number, monthsAgo: number): string {
  // `Date.UTC` carries months over the year's edge: January 2026 less one gives 2025-12. Leaving
  // out the day means the 1st, so a 31st can't spill into another month.
  const now = new Date(time * 1000);
  return new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth() - monthsAgo)).toISOString().slice(0, 7);
}

/** From the whole history, so that the opening balance carries all that came before. */
export function* monthFigures(deals: readonly Deal[], month: string, balanceNow: number) {
  const from = Date.parse(month) / 1000;
  // One month "before" by -1 is the next month. Its start is excluded below, so a trade closed
  // exactly at midnight belongs to one month only.
  const to = Date.parse(monthBefore(from, -1)) / 1000;
  const { part, warnings } = shortHistory(deals, balanceNow);
  const months = (yield* performanceSteps(deals, "monthly", part)).buckets;
  const daily = (yield* performanceSteps(deals, "daily", part)).buckets;
  const days = daily.filter(({ period }) => period.startsWith(month));
  const trades = (yield* closedTradeSteps(deals)).filter(({ close_time }) => close_time >= from && close_time < to);
  return {
    month,
    month_row: months.find(({ period }) => period === month) ?? null,
    days,
    days_differ_from_closes: daysDifferFromCloses(days, trades),
    by_symbol: breakdownTrades(trades, "symbol"),
    warnings,
    trades: { count: trades.length, wins: tally(trades).wins, ...extremes(trades) },
  };
}
