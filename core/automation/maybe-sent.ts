import { sanitize } from "../bridge/wire.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { hasItsBroker, LineError } from "../broker/line.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import {
  brokerTimeAt,
  CLOCK_SLACK_SEC,
  type Entry,
  foundTickets,
  lookOnce,
  type Search,
  ticketOf,
  timeOf,
} from "../desks/find-order.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";
import type { ConditionalOrder } from "./records.ts";

const MOST_ROWS = 1000;

/** The account on which the order of a row that was sent stands. */
export const sentOn = ({ account, data }: Pick<ConditionalRow, "account" | "data">): string | null =>
  data.done_on ?? account;

/** The tickets of the conditional orders that are known to have been sent on the account. */
export const ordersOfRows = (rt: Runtime, account: string | null): number[] =>
  rt.automations
    .list("conditional", { status: "sent", limit: MOST_ROWS })
    .filter((row) => sentOn(row) === account)
    .flatMap(({ data }) => (data.result as { order?: number } | undefined)?.order ?? []);

/** What it takes to find a row's order at the broker: all conditional orders have the same comment. */
export function searchFor(
  rt: Runtime,
  { account, data }: Pick<ConditionalRow, "account" | "data">,
  since: number,
): Search {
  const { symbol, side, comment } = data.order;
  const others = () => [...ordersOfRows(rt, account), ...(data.before ?? [])];
  return { symbol, side, comment: sanitize(comment), days: HISTORY_DAYS, since, others };
}

/**
 * The tickets that would later be taken for this order's, though they are there before it is set: another may have been sent
 * unseen. `now` is the broker's time. Runs in the account's context.
 */
export async function alikeBefore(rt: Runtime, data: ConditionalOrder, now: number): Promise<number[]> {
  const { key, broker } = rt.account();
  // Whichever way the broker's clock changes until then.
  const since = now - 2 * CLOCK_CHANGE_S;
  return foundTickets(await lookOnce(broker, searchFor(rt, { account: key, data }, since)));
}

/**
 * Whether the expert may have sent this order before losing it: a similar order was opened since, and no other row
 * accounts for it. Asked before an order is armed again, so that no condition sends two. Runs in the account's context.
 */
export async function maybeSent(rt: Runtime, row: ConditionalRow, now: number): Promise<boolean> {
  // Not what an earlier look has read: the order may have gone since.
  await rt.account().broker.prime({});
  // These reads fail on an impossible figure; the order is then not armed again.
  const broker = rt.account().broker.checked;
  const since = brokerTimeAt(row.created_at, await broker.getAccount(), now);
  const found = await lookOnce(broker, searchFor(rt, row, since));
  if (!(await hasItsBroker(rt.account().broker))) throw new LineError();
  // Another row may have got its ticket while this one was looked for.
  const known = ordersOfRows(rt, row.account);
  const entries = [...found.orders, ...found.positions, ...found.closed].filter(
    (entry) => !known.includes(ticketOf(entry)),
  );
  return withoutUnanswered(rt, row, entries).length > 0;
}

/** The other rows whose orders have no ticket yet, since their answers are lost or still to come. */
const unanswered = (rt: Runtime, { id, account }: ConditionalRow): ConditionalRow[] =>
  ["triggered", "failed"]
    .flatMap((status) => rt.automations.list("conditional", { status, account, limit: MOST_ROWS }))
    .filter((row) => row.id !== id && row.data.left_after !== undefined);

/** Leaves out the orders of those other rows. Each of them accounts for one. */
function withoutUnanswered(rt: Runtime, row: ConditionalRow, entries: readonly Entry[]): Entry[] {
  let left = [...entries];
  for (const { data } of unanswered(rt, row)) {
    const own = left.find((entry) => isOrderOf(data, entry) && !isRatherOf(row.data, data, entry));
    if (own) left = left.filter((entry) => ticketOf(entry) !== ticketOf(own));
  }
  return left;
}

/** Whether the entry is that of another row which has no ticket yet either, by its stop and target. */
export const isOfAnother = (rt: Runtime, row: ConditionalRow, entry: Entry): boolean =>
  unanswered(rt, row).some(({ data }) => isOrderOf(data, entry) && isRatherOf(data, row.data, entry));

/** Whether the entry was opened as this order left. One that waits at the broker may be filled at any time after that. */
function isOrderOf({ left_after, order }: ConditionalOrder, entry: Entry): boolean {
  if (left_after === undefined || entry.symbol !== order.symbol || !entry.type.startsWith(order.side)) return false;
  const late = timeOf(entry) - left_after;
  return late >= -CLOCK_SLACK_SEC && (order.type !== "market" || late <= CLOCK_SLACK_SEC);
}

const isRatherOf = (one: ConditionalOrder, other: ConditionalOrder, entry: Entry): boolean =>
  hasLevels(one, entry) && !hasLevels(other, entry);

const hasLevels = ({ order: { sl = 0, tp = 0 } }: ConditionalOrder, entry: Entry): boolean =>
  "sl" in entry && entry.sl === sl && entry.tp === tp;

/**
 * What the account has of the order with this ticket. Two brokers may give the same number, and each may change the comment.
 * Runs in the account's context.
 */
export async function entryOf(rt: Runtime, { data }: ConditionalRow, ticket: number): Promise<Entry | undefined> {
  const { broker } = rt.account();
  const { symbol, side } = data.order;
  await broker.prime({});
  const waiting: Entry[] = await broker.getPendingOrders();
  const entries = waiting.concat(await broker.getPositions(), await broker.getHistory(HISTORY_DAYS));
  const isIt = (entry: Entry) => ticketOf(entry) === ticket && entry.symbol === symbol && entry.type.startsWith(side);
  const found = entries.find(isIt);
  if (!found && !(await hasItsBroker(broker))) throw new LineError();
  return found;
}
