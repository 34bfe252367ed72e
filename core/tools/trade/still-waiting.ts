import { armedAccounts } from "../../accounts/armed.ts";
import { byAi, theCall } from "../../call/call.ts";
import { ordersEnding } from "../../risk/case-rest.ts";
import { soon } from "../../risk/soon.ts";
import type { Runtime } from "../../runtime.ts";

const isAmong = (symbols: readonly string[], { symbol }: { symbol: string }) =>
  symbols.length === 0 || symbols.includes(symbol);

const NOTE =
  "These can still open positions, a scheduled task or a watch only if that is its work: tell the user. list_automations shows conditional orders and tasks, cancel_automation cancels one.";

/** What else works by itself on the account and may open positions. A task's AI isn't told of its own task. */
function othersWaiting(rt: Runtime) {
  const { by, thread } = theCall();
  const { key } = rt.account();
  const armed = by.kind === "ai" && armedAccounts(rt).find(({ account }) => account === key);
  if (!armed) return {};
  const own = rt.automations.get(thread?.task?.()?.id ?? 0);
  const isCounted = own?.status === "pending" && own.account === key;
  const scheduled_tasks = armed.scheduled_tasks - (isCounted ? 1 : 0);
  const { watches, unsent_cases: team_cases } = armed;
  return {
    ...(scheduled_tasks > 0 && { scheduled_tasks }),
    ...(watches > 0 && { watches }),
    ...(team_cases && { team_cases }),
  };
}

/** What may still open positions and stands in no list of pending orders. On one symbol, that is known of conditional orders alone. */
export function automationsWaiting(rt: Runtime, ...symbols: (string | undefined)[]) {
  const waiting = rt.automations.list("conditional", { status: "pending", account: rt.account().key });
  const only = symbols.filter((symbol) => symbol !== undefined);
  const conditional_orders = waiting.filter(({ data }) => isAmong(only, data)).length;
  const counts = { ...(conditional_orders > 0 && { conditional_orders }), ...(only.length === 0 && othersWaiting(rt)) };
  return Object.keys(counts).length > 0 ? { ...counts, note: NOTE } : undefined;
}

/**
 * What can still open positions on the account, or on these symbols, where everything was to be closed: it would be told as
 * flat. `ending`: the orders that go with it.
 */
export async function stillWaiting(
  rt: Runtime,
  symbols: readonly string[] = [],
  ending: readonly { ticket: number }[] = [],
) {
  // The closes have been sent, and a failure here must not stand in for their answer.
  const pending_orders = await rt
    .account()
    .broker.getPendingOrders()
    .then(
      (orders) =>
        orders.filter((order) => isAmong(symbols, order) && !ending.some(({ ticket }) => ticket === order.ticket))
          .length,
      () => "not known: see get_pending_orders",
    );
  const automations = automationsWaiting(rt, ...symbols);
  if (pending_orders === 0) return automations;
  const note = `${NOTE} preview_bulk_action with cancel_pending cancels pending orders.`;
  return { pending_orders, conditional_orders: 0, ...automations, note };
}

/** The same for an AI that is to close these, where that leaves nothing open on the account, or on a symbol of theirs. */
export async function waitingAfter(rt: Runtime, closing: readonly number[], ofAll = false) {
  if (!byAi()) return {};
  const { broker, guard } = rt.account();
  const look = async () => {
    const [positions, ending] = await Promise.all([broker.getPositions(), ordersEnding(guard, closing)]);
    const left = positions.filter(({ ticket }) => !closing.includes(ticket));
    if (ofAll || left.length === 0) return [await stillWaiting(rt, [], ending)];
    const symbols = new Set(positions.map(({ symbol }) => symbol));
    const flat = [...symbols].filter((symbol) => left.every((other) => other.symbol !== symbol));
    const waiting = flat.length > 0 && (await stillWaiting(rt, flat, ending));
    // Without its symbols, the count would be taken for all that waits.
    return waiting ? [{ only_on_symbols: flat, ...waiting }] : [];
  };
  // What can't be read is no reason to keep anybody from closing.
  const [still_waiting] = await soon(look().catch(() => []));
  return still_waiting ? { still_waiting } : {};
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
