import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { endsCase } from "../analysis/ends-case.ts";
import type { PendingOrder } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
import { soon } from "./soon.ts";

/** The waiting orders that the team cancels once these positions are closed. */
export async function ordersEnding({ broker, opts }: TradeGuard, closing: readonly number[]): Promise<PendingOrder[]> {
  if (!closing.some((ticket) => opts.teamCase?.(ticket))) return [];
  const [orders, open] = await Promise.all([broker.getPendingOrders(), broker.getPositions()]);
  return orders.filter(({ ticket }) => endsCase(opts.teamCase?.(ticket) ?? [], closing, open));
}

/** Whoever closes the last position of a team case may count on its other orders. */
export async function caseRestWarnings(guard: TradeGuard, closing: readonly number[]): Promise<Reason[]> {
  // What can't be read is no reason to keep anybody from closing.
  const { length: orders } = await soon(ordersEnding(guard, closing).catch(() => []));
  return orders > 0 ? [because("case_orders_end", { orders })] : [];
}
