import { refuse } from "../../shared/refusals/refusals.ts";
import { sanitize } from "../bridge/wire.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";

/**
 * By how much an order may look older than it is: deals keep the hour of their day when the broker's clock moves to summer
 * time, and the broker counts in whole seconds and takes time to answer.
 */
const CLOCK_CHANGE_S = 3660;

/**
 * Whether the expert may have sent this order before it forgot it: one like it was opened since, and no other row knows
 * of it. Asked before an order is left to anyone again, so that no condition sends two. Runs in the account's context.
 */
export async function maybeSent(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  // On a figure that can't be it fails, and the order is left to nobody.
  const broker = rt.account().broker.checked;
  const { side, comment } = row.data.order;
  const [{ server_time, broker_connected }, deals, waiting] = await Promise.all([
    broker.getAccount(),
    broker.getHistory(HISTORY_DAYS),
    broker.getPendingOrders(),
  ]);
  // What a terminal without its broker doesn't list may be there all the same.
  if (broker_connected === false) throw refuse("broker_absent");
  const since = server_time - (now - Date.parse(row.created_at)) / 1000 - CLOCK_CHANGE_S;
  const opened = [
    ...deals
      .filter((deal) => deal.entry === "IN")
      .map(({ position_id, ...deal }) => ({ ...deal, ticket: position_id })),
    ...waiting.map((order) => ({ ...order, time: order.time_setup })),
  ];
  const known = rt.automations
    .list("conditional", { status: "sent", account: row.account })
    .map(({ data }) => (data.result as { order?: number } | undefined)?.order);
  return opened.some(
    (entry) =>
      entry.time >= since &&
      entry.symbol === row.data.symbol &&
      entry.type.startsWith(side) &&
      entry.comment === sanitize(comment) &&
      !known.includes(entry.ticket),
  );
}
