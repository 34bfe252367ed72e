import { groupBy } from "../group-by.ts";
import { round } from "../round.ts";
import { sum } from "../sum.ts";
import { bucketKey, type Period } from "./days.ts";
import type { LedgerDay } from "./ledger.ts";
import { pct } from "./shares.ts";

/** One day, week or month on which there was a deal. */
export interface PerformanceBucket {
  period: string;
  start_balance: number;
  deposits: number;
  withdrawals: number;
  profit: number;
  /** Null when none of its days had enough capital for a return. */
  return_pct: number | null;
  end_balance: number;
  cumulative_profit: number;
  cumulative_return_pct: number;
  closed_trades: number;
  wins: number;
  losses: number;
  swap: number;
  commission: number;
  fee: number;
}

/** Returns are chained from day to day, so that money paid in or out does not count as won or lost. */
export function bucketsOf(ledger: readonly LedgerDay[], size: Period): PerformanceBucket[] {
  let cumulativeProfit = 0;
  let cumulativeGrowth = 1;
  return [...groupBy(ledger, ({ day }) => bucketKey(day, size))].map(([period, days]) => {
    const total = (field: Exclude<keyof LedgerDay, "day" | "stretches" | "ret">) => sum(days, (day) => day[field]);
    const returns = days.flatMap(({ ret }) => ret ?? []);
    const growth = returns.reduce((grown, ret) => grown * (1 + ret), 1);
    cumulativeGrowth *= growth;
    cumulativeProfit += total("profit");
    return {
      period,
      start_balance: round(days[0].start),
      deposits: round(total("deposits")),
      withdrawals: round(total("withdrawals")),
      profit: round(total("profit")),
      return_pct: returns.length > 0 ? pct(growth - 1) : null,
      end_balance: round(days[days.length - 1].end),
      cumulative_profit: round(cumulativeProfit),
      cumulative_return_pct: pct(cumulativeGrowth - 1),
      closed_trades: total("trades"),
      wins: total("wins"),
      losses: total("losses"),
      swap: round(total("swap")),
      commission: round(total("commission")),
      fee: round(total("fee")),
    };
  });
}
