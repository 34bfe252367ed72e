import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { sound } from "../bridge/figures.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { lotProblems, notAllowed, spreadProblems, symbolAllowed } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { dailyLossProblems, dayResult } from "./loss.ts";
import { entriesBeforeOrder } from "./ownership.ts";
import { timing } from "./timing.ts";

/** Whether the order would fill sooner at this price. */
export function comesNearer({ type, price_open }: Pick<PendingOrder, "type" | "price_open">, price: number): boolean {
  const waitsBelow = type === "BUY_LIMIT" || type === "SELL_STOP";
  // Written so that an order without a price comes nearer.
  return !(waitsBelow ? price <= price_open : price >= price_open);
}

/**
 * Moved nearer to the price, an old order is as good as a new one, and must pass the same limits: a limit that has said
 * stop must not be passed by what waited before. It is neither one more entry nor one more order of the hour. Its stop is
 * judged by `orderRiskProblems`. `again`: asked at the confirmation.
 */
export async function movedOrderProblems(
  guard: TradeGuard,
  order: PendingOrder,
  price: number | undefined,
  again = false,
): Promise<{ problems: Reason[]; warnings: Reason[] }> {
  if (price === undefined || !comesNearer(order, price)) return { problems: [], warnings: [] };
  const { limits, broker } = guard;
  const { symbol, volume } = sound("order", order, ["volume"]);
  const hasDay = limits.max_daily_loss_usd !== null;
  await broker.prime({ symbol, history: hasDay });
  const [isAllowed, info, account] = await Promise.all([
    symbolAllowed(guard, symbol),
    broker.checked.getSymbolInfo(symbol),
    broker.checked.getAccount(),
  ]);
  const problems = isAllowed ? [] : [notAllowed(limits, symbol, again)];
  problems.push(...lotProblems(limits, volume), ...spreadProblems(limits, info, again));
  if (hasDay) {
    const day = await dayResult(guard, account.server_time, await entriesBeforeOrder(guard));
    problems.push(...dailyLossProblems(limits, account.currency, day, again));
  }
  const when = await timing(guard, info, account.server_time, { isSent: true });
  problems.push(...when.problems);
  if (problems.length > 0) problems.push(because("nearer_is_new"));
  return { problems, warnings: when.warnings };
}
