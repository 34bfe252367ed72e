import type { Runtime } from "../runtime.ts";
import type { StoredEvent } from "../store/events.ts";

/** Names the AI whose order opened a position: the expert takes them all for the program's. */
export function withAis(rt: Runtime, events: readonly StoredEvent[]): StoredEvent[] {
  const opened = events.flatMap(({ kind, data }) =>
    kind === "deal" && data.entry === "IN" && typeof data.position_id === "number" ? data.position_id : [],
  );
  const ais = rt.audit.aiBehind(rt.account().key, opened);
  return events.map((event) => {
    const ai = event.kind === "deal" && event.data.entry === "IN" && ais.get(Number(event.data.position_id));
    return ai ? { ...event, data: { ...event.data, ai } } : event;
  });
}
