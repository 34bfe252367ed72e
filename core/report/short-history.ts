import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { balanceAfter, balanceDisagrees } from "../analysis/deals.ts";
import type { LatestPart } from "../analysis/performance/summary.ts";
import type { Deal } from "../bridge/records.ts";

interface ShortHistory {
  /** Given to `performanceSteps`, it works the balances back from the account's own. */
  part: LatestPart | undefined;
  /** For a report about one period. */
  warnings: Reason[];
  /** For figures whose balances are worked back anyway: only that deals may be missing. */
  missing: Reason[];
}

/**
 * A terminal may hold only the latest deals. The balances of a period are then worked back from the account's own, and
 * the reader is told; a period that begins before the first of these deals may lack some of its own.
 */
export function shortHistory(deals: readonly Deal[], balance: number, periodStart: number): ShortHistory {
  if (!balanceDisagrees(balanceAfter(deals), balance)) return { part: undefined, warnings: [], missing: [] };
  const isCovered = deals.some(({ time }) => time < periodStart);
  return {
    part: { from: 0, balanceNow: balance },
    warnings: [because(isCovered ? "history_short" : "period_incomplete")],
    missing: isCovered ? [] : [because("history_incomplete")],
  };
}
