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

/** An AI may give up on an answer that comes much later. */
const OPENING_MS = 20_000;

/** What has opened beside the `known` positions while these were closed, once the orders that were on their way have ended. */
export async function openedSince(rt: Runtime, known: readonly number[]) {
  const { guard, broker } = rt.account();
  const isOver = await guard.turns.haveOpened(OPENING_MS);
  const unsure = {
    note: "An order was still on its way and may have opened a position: look in get_positions in some seconds, and tell the user.",
  };
  // As above: the closes have been sent.
  const open = await broker.getPositions().catch(() => undefined);
  if (!open) return unsure;
  const tickets = open.map(({ ticket }) => ticket).filter((ticket) => !known.includes(ticket));
  if (tickets.length === 0) return isOver ? undefined : unsure;
  const note = `These positions opened meanwhile and are open: tell the user. close_all_now closes them as well.${isOver ? "" : ` ${unsure.note}`}`;
  return { tickets, note };
}
