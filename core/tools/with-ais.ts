import type { Runtime } from "../runtime.ts";
import type { StoredEvent } from "../store/events.ts";

const isEntry = ({ kind, data }: StoredEvent): boolean => kind === "deal" && data.entry === "IN";

/**
 * Names the AI whose order opened a position: the expert takes them all for the program's. On a netting account a position has
 * entries of several orders, and `own` tells only who began it.
 */
export function withAis(rt: Runtime, events: readonly StoredEvent[]): StoredEvent[] {
  const { key, broker } = rt.account();
  const entries = events.filter(isEntry).map(({ data }) => data);
  const deals = entries.map(({ deal }) => Number(deal));
  const sent = broker.knownNetting() ? rt.audit.ordersOf(key, deals) : undefined;
  const orderOf = ({ deal, position_id }: StoredEvent["data"]) => Number(sent ? sent.get(Number(deal)) : position_id);
  const ais = rt.audit.aiBehind(key, entries.map(orderOf).filter(Number.isFinite));
  return events.map((event) => {
    if (!isEntry(event)) return event;
    const order = orderOf(event.data);
    const ai = ais.get(order);
    const own = sent && { own: Number.isFinite(order) || undefined };
    return { ...event, data: { ...event.data, ...own, ...(ai && { ai }) } };
  });
}
