import { t } from "../../shared/i18n/t.ts";
import type { TradePreview } from "../../shared/orders.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { mayOpenText, waitingAfter } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { hedgeReasons } from "../slip/hedge-reasons.ts";
import { ask } from "../slip/without-slip.ts";
import type { CloseOutside } from "./close-one.ts";
import type { ListedPosition } from "./position-rules.ts";

/** What the preview of a close told of the watch that had opened the position, for a receipt. */
export const reopeningNotes = ({ why = [] }: TradePreview<{ why?: readonly Reason[] }>): string[] =>
  why.filter((reason) => isFor([reason], "watch_enters_again")).map(toUser);

/**
 * What whoever has closed positions must know: what they were holding, and, if they were the last ones of a symbol, or of all,
 * what waits there. On a netting account, orders that were to take lots out of one open a new one instead. The same while
 * the rest of its own order waits, if that filled in part.
 */
export async function stillWaitingOn(closed: readonly ListedPosition[], account: string, { call }: CloseOutside) {
  const tickets = closed.map(({ ticket }) => ticket);
  const [positions, pending, automations] = await Promise.all([
    ask(call("get_positions", { account })),
    ask(call("get_pending_orders", { account })),
    ask(call("list_automations", { account, kind: "conditional" })),
  ]);
  if (!positions.ok || !pending.ok) return [];
  const open = positions.data.positions.filter(({ ticket }) => !tickets.includes(ticket));
  const loosened = hedgeReasons([...open, ...closed], closed).map(toUser);
  const { waiting: orders, told } = waitingAfter(pending.data.orders, tickets, open);
  const rests = orders.filter(({ ticket }) => tickets.includes(ticket)).map(({ symbol }) => symbol);
  const ended = [...new Set(closed.map(({ symbol }) => symbol))].filter(
    (symbol) => rests.includes(symbol) || open.every((other) => other.symbol !== symbol),
  );
  if (ended.length === 0) return [...loosened, ...told];
  const isMeant = ({ symbol }: { symbol: string }) => open.length === 0 || ended.includes(symbol);
  const conditionals = automations.ok ? automations.data.conditional_orders : [];
  const conditional_orders = conditionals.filter(isMeant).length;
  const only = open.length > 0 ? ended.join(", ") : undefined;
  const text = mayOpenText(orders.filter(isMeant).length, { conditional_orders }, 0, only);
  return [...loosened, ...told, ...(text ? [text] : [])];
}

/**
 * What whoever has closed all must know: how many positions have opened since, beside the `known` ones, and what can open
 * new ones.
 */
export async function stillWaiting(account: string, known: readonly number[], { call }: CloseOutside) {
  const [positions, pending, automations] = await Promise.all([
    ask(call("get_positions", { account })),
    ask(call("get_pending_orders", { account })),
    ask(call("list_automations", { account, kind: "task" })),
  ]);
  const open = positions.ok ? positions.data.positions : [];
  const opened = open.filter(({ ticket }) => !known.includes(ticket)).length;
  const notes = opened > 0 ? [t("{n} posisi terbuka sementara itu.", { n: opened })] : [];
  const closed = positions.ok ? known.filter((ticket) => open.every((position) => position.ticket !== ticket)) : [];
  const { waiting: orders, told } = waitingAfter(pending.ok ? pending.data.orders : [], closed, open);
  const armed = automations.ok ? automations.data.armed.find((one) => one.account === account) : undefined;
  const waiting = mayOpenText(orders.length, armed, alertsForTeam(account));
  return [...notes, ...told, ...(waiting ? [waiting] : [])];
}
