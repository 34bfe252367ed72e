import type { Runtime } from "../../runtime.ts";

/** How many conditional orders may still open positions: no list of pending orders has them. */
export function conditionalsWaiting(rt: Runtime, symbol?: string) {
  const waiting = rt.automations.list("conditional", { status: "pending", account: rt.account().key });
  const conditional_orders = waiting.filter(({ data }) => !symbol || data.symbol === symbol).length;
  if (conditional_orders === 0) return undefined;
  const note =
    "Conditional orders can still open positions: tell the user. list_automations shows them, cancel_automation cancels one.";
  return { conditional_orders, note };
}

/** What can still open positions on the account, where everything was to be closed: it would be told as flat. */
export async function stillWaiting(rt: Runtime) {
  // The closes have been sent, and a failure here must not stand in for their answer.
  const pending_orders = await rt
    .account()
    .broker.getPendingOrders()
    .then(
      (orders) => orders.length,
      () => "not known: see get_pending_orders",
    );
  const conditionals = conditionalsWaiting(rt);
  if (pending_orders === 0) return conditionals;
  const note =
    "These can still open positions: tell the user. preview_bulk_action with cancel_pending cancels pending orders, cancel_automation a conditional one.";
  return { pending_orders, conditional_orders: conditionals?.conditional_orders ?? 0, note };
}
