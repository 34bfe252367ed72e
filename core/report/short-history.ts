import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { dealNet, isCredit } from "../analysis/deals.ts";
import type { LatestPart } from "../analysis/performance/summary.ts";
import { round } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal } from "../bridge/records.ts";

/** Whether a balance rebuilt from deals is further from the broker's than cents and roundings explain. */
export const balanceDisagrees = (rebuilt: number, balance: number): boolean =>
  Math.abs(round(balance - rebuilt)) > Math.max(1, Math.abs(balance) * 0.001);

/**
 * A terminal may hold only the latest deals. The balances of a period are then worked back from the account's own, and
 * the reader is told; a period that begins before the first of these deals may lack some of its own.
 */
export function shortHistory(
  deals: readonly Deal[],
  balance: number,
  periodStart: number,
): { part: LatestPart | undefined; warnings: Reason[] } {
  const rebuilt = sum(deals, (deal) => (isCredit(deal) ? 0 : dealNet(deal)));
  if (!balanceDisagrees(rebuilt, balance)) return { part: undefined, warnings: [] };
  const isCovered = deals.some(({ time }) => time < periodStart);
  return {
    part: { from: 0, balanceNow: balance },
    warnings: [because(isCovered ? "history_short" : "period_incomplete")],
  };
}
