import type { EaEvent, TradeRequest } from "../bridge/records.ts";

/** How long after the request a deal may be told: several positions go on closing after its answer. */
const LATE_MS = 10_000;

/** The positions that a request is to close. */
export function closing(request: TradeRequest): number[] {
  if (request.action === "close_many") return request.tickets.split(",").map(Number);
  return request.action === "close" ? [request.ticket] : [];
}

/** The positions that this program has just asked to close: a deal tells only that some expert has done it. */
export class OwnCloses {
  readonly #asked = new Map<number, number>();

  note(request: TradeRequest, now: number): void {
    for (const [ticket, at] of this.#asked) if (now - at > LATE_MS) this.#asked.delete(ticket);
    for (const ticket of closing(request)) this.#asked.set(ticket, now);
  }

  /** The event, with `closed_here` if it is the deal of such a close. */
  marked(event: EaEvent, now: number): EaEvent {
    const at = event.event === "deal" && event.reason === "EXPERT" && this.#asked.get(Number(event.position_id));
    return event.entry !== "IN" && at && now - at <= LATE_MS ? { ...event, closed_here: true } : event;
  }
}
