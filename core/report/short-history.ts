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
 * A terminal may hold only a part of the deals, mostly the latest. The balances are then worked back from the account's
 * own, and the reader is told. Nothing tells which deals are missing: any period may lack some.
 */
export function shortHistory(deals: readonly Deal[], balance: number): ShortHistory {
  if (!balanceDisagrees(balanceAfter(deals), balance)) return { part: undefined, warnings: [], missing: [] };
  return {
    part: { from: 0, balanceNow: balance },
    warnings: [because("period_incomplete")],
    missing: [because("history_incomplete")],
  };
}
