import type { Deal, PendingOrder, Position, Side } from "../bridge/records.ts";
import type { AccountReads, Broker } from "../broker/broker.ts";
import { hasItsBroker } from "../broker/line.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import { lookUntil } from "./looks.ts";

/** How far times may be off: a terminal only estimates its broker's clock. */
export const CLOCK_SLACK_SEC = 120;

export type Entry = Position | PendingOrder | Deal;

export const ticketOf = (entry: Entry): number => ("position_id" in entry ? entry.position_id : entry.ticket);
export const timeOf = (entry: Entry): number => ("time_setup" in entry ? entry.time_setup : entry.time);

export interface FoundOrder {
  orders: PendingOrder[];
  positions: Position[];
  /** The entry deals of positions that have closed again. */
  closed: Deal[];
}

export interface Search {
  symbol: string;
  comment: string;
  /** Answers the numbers of the program's own orders, so that a copier's with the same comment isn't taken for one. */
  magics?: () => Promise<readonly number[] | undefined>;
  /** Needed where other orders may have the same comment. */
  side?: Side;
  /** How far back its deals may lie. */
  days: number;
  /** The broker's time before the order left. Older ones are from before the data folder was made anew. */
  since?: number;
  /** Tells the tickets of its namesakes, as far as they are known by now: more may be sent while it is looked for. */
  others?: () => readonly number[];
  /** Tells those of its namesakes that stand at the broker, and whose tickets nobody knows yet. */
  isAnother?: (entry: Position | PendingOrder) => boolean;
  /** How many orders may have left; the search goes on until all are found. */
  expected?: number;
  pauseMs?: number;
}

export const foundTickets = ({ orders, positions, closed }: FoundOrder): number[] => [
  ...new Set([...[...positions, ...orders].map(({ ticket }) => ticket), ...closed.map((deal) => deal.position_id)]),
];

export const entriesOf = ({ orders, positions, closed }: FoundOrder): Entry[] => [...positions, ...orders, ...closed];

/** What was found of the orders with these tickets. */
export const foundOf = (tickets: readonly number[], { orders, positions, closed }: FoundOrder): FoundOrder => ({
  orders: orders.filter(({ ticket }) => tickets.includes(ticket)),
  positions: positions.filter(({ ticket }) => tickets.includes(ticket)),
  closed: closed.filter((deal) => tickets.includes(deal.position_id)),
});

/**
 * Looks for orders whose answer was lost, by their comment. Answers nothing if one is still missing and the broker
 * can't be asked in the end: its fate stays unknown.
 */
export async function findOrder(
  broker: AccountReads & Pick<Broker, "isLoading">,
  search: Search,
): Promise<FoundOrder | undefined> {
  const { expected = 1, pauseMs } = search;
  const isWhole = (found: FoundOrder) => foundTickets(found).length >= expected;
  const found = await lookUntil(() => lookOnce(broker, search), isWhole, pauseMs);
  return found && (isWhole(found) || (await hasItsBroker(broker))) ? found : undefined;
}

/** Reads orders, then positions, then deals: an order that moves on between two reads is still found. */
export async function lookOnce(broker: AccountReads, search: Search): Promise<FoundOrder> {
  const { symbol, comment, side, days, since = 0, others = () => [], isAnother = () => false } = search;
  const [pending, held] = [await broker.getPendingOrders(), await broker.getPositions()];
  const deals = await broker.getHistory(days);
  const magics = await search.magics?.();
  const theirs = [...others(), ...[...pending, ...held].filter(isAnother).map(ticketOf)];
  const marked = (entry: Entry) => {
    const isAlike = entry.symbol === symbol && entry.comment === comment && (!side || entry.type.startsWith(side));
    return (
      isAlike &&
      !isCopy(entry, magics) &&
      !(timeOf(entry) < since - CLOCK_SLACK_SEC) &&
      !theirs.includes(ticketOf(entry))
    );
  };
  const [waiting, positions] = [pending.filter(marked), held.filter(marked)];
  const entries = deals.filter((deal) => deal.entry === "IN" && marked(deal));
  const open = new Set(positions.map(({ ticket }) => ticket));
  const closed = entries.filter((deal) => !open.has(deal.position_id));
  const filled = new Set([...open, ...closed.map((deal) => deal.position_id)]);
  return { orders: waiting.filter(({ ticket }) => !filled.has(ticket)), positions, closed };
}

/** Whether another program has opened the entry. `magics`: the numbers of our own orders, if these have any. */
export const isCopy = (
  { own, magic }: { own?: boolean; magic: number },
  magics: readonly number[] | undefined,
): boolean => magics !== undefined && own === false && !magics.includes(magic);

/** The broker's time at this moment of the past, or up to an hour before it. */
export const brokerTimeAt = (at: string, { server_time }: { server_time: number }, now: number): number =>
  server_time - (now - Date.parse(at)) / 1000 - CLOCK_CHANGE_S;

/** The moment (ms of ours) at which the broker's clock showed this time. */
export const ourTimeAt = (time: number, { server_time }: { server_time: number }, now: number): number =>
  now - (server_time - time) * 1000;

/** The days of history that hold every deal since this moment, whatever the broker's clock is ahead. */
export const daysSince = (at: string, now: number): number => Math.ceil((now - Date.parse(at)) / 86_400_000) + 2;
