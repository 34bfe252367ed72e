import { groupBy } from "../analysis/group-by.ts";
import type { PerformanceBucket } from "../analysis/performance/buckets.ts";
import type { ClosedTrade } from "../analysis/performance/closed-trades.ts";
import { dayKey } from "../analysis/performance/days.ts";
import { round } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import { ct } from "../text/ct.ts";

/** Whether some day's profit isn't what its closes made: opening a position may have been charged for on another day. */
export function daysDifferFromCloses(days: readonly PerformanceBucket[], trades: readonly ClosedTrade[]): boolean {
  const closed = groupBy(trades, ({ close_time }) => dayKey(close_time));
  return days.some(({ period, profit }) => round(sum(closed.get(period) ?? [], ({ net }) => net)) !== profit);
}

/** Beside the days' profit, where it differs from what the program told of the closes. */
export const whyOtherDays = (data: { days_differ_from_closes: boolean }): string | false =>
  data.days_differ_from_closes &&
  ct(
    "Tiap biaya dihitung pada hari dibebankan, jadi hasil satu hari bisa berbeda dari hasil trade yang ditutup hari itu.",
  );
