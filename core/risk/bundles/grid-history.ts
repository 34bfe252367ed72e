import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { Deal } from "../../bridge/records.ts";
import { HISTORY_DAYS } from "../../broker/deal-history.ts";
import type { AuditLog } from "../../store/audit.ts";
import { gridComment } from "./grid-legs.ts";

const DAY_MS = 86_400_000;

/** The deals since the first of these grids began: one may take months to reach its target. */
export function gridHistory(
  audit: AuditLog,
  { key, broker }: Pick<TradingAccount, "key" | "broker">,
  gridIds: readonly unknown[],
): Promise<Deal[]> {
  const began = audit.firstTaken(
    key,
    gridIds.map((id) => gridComment(Number(id))),
  );
  const days = began === undefined ? 0 : Math.ceil((Date.now() - began) / DAY_MS) + 1;
  return broker.getHistory(Math.max(HISTORY_DAYS, days));
}
