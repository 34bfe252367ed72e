import { sanitize } from "../bridge/wire.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, LineError } from "../broker/line.ts";
import { foundTickets, lookOnce } from "../desks/find-order.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";

/** When the broker's clock moves to summer time, earlier deals keep their old hour and look this much older. */
const CLOCK_CHANGE_S = 3600;

/**
 * Whether the expert may have sent this order before losing it: a similar order was opened since, and no other row
 * accounts for it. Asked before an order is armed again, so that no condition sends two. Runs in the account's context.
 */
export async function maybeSent(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  // These reads fail on an impossible figure; the order is then not armed again.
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
