import { sanitize } from "../bridge/wire.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, LineError } from "../broker/line.ts";
import { foundTickets, lookOnce } from "../desks/find-order.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";

/** Deals keep the hour of their day when the broker's clock moves to summer time, and look that much older. */
const CLOCK_CHANGE_S = 3600;

/**
 * Whether the expert may have sent this order before it forgot it: one like it was opened since, and no other row knows
 * of it. Asked before an order is left to anyone again, so that no condition sends two. Runs in the account's context.
 */
export async function maybeSent(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  // On a figure that can't be it fails, and the order is left to nobody.
  const broker = rt.account().broker.checked;
  const { symbol, side, comment } = row.data.order;
  const { server_time } = await broker.getAccount();
  const since = server_time - (now - Date.parse(row.created_at)) / 1000 - CLOCK_CHANGE_S;
  const found = await lookOnce(broker, { symbol, side, comment: sanitize(comment), days: HISTORY_DAYS, since });
  if (!(await hasItsBroker(broker))) throw new LineError();
  const known = rt.automations
    .list("conditional", { status: "sent", account: row.account })
    .map(({ data }) => (data.result as { order?: number } | undefined)?.order);
  return foundTickets(found).some((ticket) => !known.includes(ticket));
}
