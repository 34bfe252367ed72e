/*
 * Adds up the rows of several accounts into one overall answer. Money is summed only after
 * conversion to dollars, and an account that can't take part is listed with the reason instead of
 * silently lowering the total. Position counts and lots need no currency, so their total takes the
 * rows as they come.
 */
import { round } from "../../analysis/round.ts";
import { toUsd } from "../../broker/usd-rates.ts";
import type { AccountRow } from "../tool.ts";

interface Summary {
  currency: string;
  balance: number;
  equity: number;
  floating_profit: number;
  open_positions: number;
  broker_connected?: boolean | null;
}

const AMOUNTS = ["balance", "equity", "floating_profit"] as const;

/** Real money only, and only where it can be expressed in dollars; what is left out is named with its reason. */
export function summaryTotal(rows: AccountRow<Summary>[]) {
  const total = { balance: 0, equity: 0, floating_profit: 0 };
  let openPositions = 0;
  const counted: string[] = [];
  const leftOut: { account: string; why: string }[] = [];
  // The first check that fits gives the reason, so a demo account that is also disconnected is
  // named as disconnected. Only broker_connected === false excludes an account; null or a missing
  // value lets it count.
  for (const row of rows) {
    const summary = row.result;
    if (row.error !== undefined || !summary || !AMOUNTS.every((field) => Number.isFinite(summary[field]))) {
      leftOut.push({ account: row.account, why: row.error ?? "no data" });
    } else if (summary.broker_connected === false) {
      leftOut.push({ account: row.account, why: "its MT5 is not connected to the broker's server" });
    } else if (row.demo) {
      leftOut.push({ account: row.account, why: "demo account" });
    } else if (toUsd(summary.balance, summary.currency) === undefined) {
      leftOut.push({ account: row.account, why: `${summary.currency} has no USD rate from the terminal yet` });
    } else {
      // The balance has already been converted once above, so this currency has a rate. Rounding
      // waits until after the loop, so that rounding errors of single accounts don't add up.
      for (const field of AMOUNTS) total[field] += toUsd(summary[field], summary.currency) ?? 0;
      openPositions += summary.open_positions;
      counted.push(row.account);
    }
  }
  return {
    currency: "USD",
    note: "Real accounts that are connected; cent accounts divided by 100.",
    balance: round(total.balance),
    equity: round(total.equity),
    floating_profit: round(total.floating_profit),
    open_positions: openPositions,
    counted,
    left_out: leftOut,
  };
}

interface PositionsSummary {
  open_positions: number;
  total_lots: number;
  left_out_by_min_profit?: number;
}

export function positionsTotal(rows: AccountRow<{ summary: PositionsSummary }>[]) {
  const summaries = rows.map((row) => row.result?.summary);
  const leftOut = summaries.reduce((sum, summary) => sum + (summary?.left_out_by_min_profit ?? 0), 0);
  // A row without a result adds 0. Lots are rounded to 8 digits to drop binary residue: 0.1 + 0.2
  // would otherwise show as 0.30000000000000004.
  return {
    open_positions: summaries.reduce((sum, summary) => sum + (summary?.open_positions ?? 0), 0),
    ...(leftOut > 0 && { left_out_by_min_profit: leftOut }),
    total_lots: round(
      summaries.reduce((sum, summary) => sum + (summary?.total_lots ?? 0), 0),
      8,
    ),
    note: "Floating profit is per account, each in its own currency. Lots are as each broker counts them: those of a cent account are far smaller.",
    left_out: rows.flatMap(({ account, error }) => (error === undefined ? [] : [{ account, why: error }])),
  };
}
