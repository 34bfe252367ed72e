import { isClosing, stopHit } from "../analysis/deals.ts";
import { closedTradeSteps } from "../analysis/performance/closed-trades.ts";
import type { Deal } from "../bridge/records.ts";
import { inTurns } from "../in-turns.ts";
import type { StoredEvent } from "../store/events.ts";
import type { Broker } from "./broker.ts";
import { HISTORY_DAYS } from "./deal-history.ts";

const DAY_MS = 86_400_000;

interface CloseResult {
  /** After all costs. */
  net: number;
  /** Of a deal that turned a position round: its other lots opened the new one. */
  closed_volume?: number;
}

/**
 * What closes have brought, by their tickets. Many brokers charge their commission on the entry: where that of an `asked` one
 * lies before the `recent` deals, the whole history is read.
 */
export async function netResults(
  broker: Pick<Broker, "getHistory">,
  recent: readonly Deal[],
  asked: readonly Deal[],
): Promise<Map<unknown, CloseResult>> {
  const entered = new Set(recent.filter(({ entry }) => entry === "IN").map(({ position_id }) => position_id));
  const isCut = asked.some((deal) => isClosing(deal) && !entered.has(deal.position_id));
  const trades = await inTurns(closedTradeSteps(isCut ? await broker.getHistory(0) : recent));
  const turns = new Set(asked.filter(({ entry }) => entry === "INOUT").map(({ ticket }) => ticket));
  return new Map(
    trades.map(({ ticket, net, volume }) => [ticket, { net, ...(turns.has(ticket) && { closed_volume: volume }) }]),
  );
}

/**
 * What the closes among these events have brought with swap and all costs, also those of the entry, and the stop that closed
 * them, by their deals: an event as it is pushed tells only what the price made of it. Where the terminal doesn't answer, none
 * is known.
 */
export async function closesOfEvents(
  broker: Pick<Broker, "prime" | "getHistory">,
  events: readonly Pick<StoredEvent, "kind" | "data">[],
): Promise<Map<unknown, Partial<CloseResult> & { stop?: number }>> {
  const closes = events.filter(({ kind, data }) => kind === "deal" && data.entry !== "IN");
  if (closes.length === 0) return new Map();
  const tickets = new Set(closes.map(({ data }) => data.deal));
  // A day less, since the broker's clock is another one.
  const recent = Date.now() - (HISTORY_DAYS - 1) * DAY_MS;
  const isOlder = closes.some(({ data }) => Number(data.time) * 1000 < recent);
  try {
    await broker.prime({ history: true });
    const deals = await broker.getHistory(isOlder ? 0 : HISTORY_DAYS);
    const asked = deals.filter(({ ticket }) => tickets.has(ticket));
    const results = await netResults(broker, deals, asked);
    return new Map(asked.map((deal) => [deal.ticket, { ...results.get(deal.ticket), stop: stopHit(deal) }]));
  } catch {
    return new Map();
  }
}
