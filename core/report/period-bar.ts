import type { PerformanceBucket } from "../analysis/performance/buckets.ts";
import { ct } from "../text/ct.ts";
import type { Bar } from "./page/bars.ts";
import { pct, signed } from "./page/format.ts";
import { resultRow } from "./page/marks.ts";

/** A day, week or month as a column of its profit. */
export function periodBar(row: PerformanceBucket, currency: string, label: string, title: string): Bar {
  const [profit, change] = [`${signed(row.profit)} ${currency}`, pct(row.return_pct)];
  return {
    label,
    value: row.profit,
    aria: `${row.period}: ${profit}, ${change}`,
    tip: [
      title,
      resultRow(row.profit, profit),
      ["return", change],
      [ct("trade, {wins} menang", { wins: row.wins }), String(row.closed_trades)],
    ],
  };
}

/** Whether nothing was paid in or out, so that the balance moved by the profit alone. */
export const withoutFlows = ({ deposits, withdrawals }: PerformanceBucket): boolean =>
  deposits === 0 && withdrawals === 0;

export const gainsAndLosses = (rows: readonly PerformanceBucket[]) => ({
  gains: rows.filter(({ profit }) => profit > 0).length,
  losses: rows.filter(({ profit }) => profit < 0).length,
});

/** Beside a return of a period with deposits or withdrawals: it may gain where money was lost. */
export const returnNote = (row: PerformanceBucket): string | false =>
  !withoutFlows(row) &&
  ct(
    "Return ini time-weighted: tiap trade dihitung terhadap saldo saat itu, jadi sesudah setoran atau penarikan tandanya bisa lain dari hasil uangnya.",
  );
