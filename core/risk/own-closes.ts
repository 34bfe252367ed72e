import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { EaEvent, Position, TradeRequest } from "../bridge/records.ts";
import type { LostClose } from "../store/lost-orders.ts";
import type { StoredPreview } from "./open-previews.ts";

/** How long after the request a deal may be told: several positions go on closing after its answer. */
const LATE_MS = 10_000;

/** The positions that a request is to close. */
export function closing(request: TradeRequest): number[] {
  if (request.action === "close_many") return request.tickets.split(",").map(Number);
  return request.action === "close" ? [request.ticket] : [];
}

/** Whether it leaves something of the position that was previewed. */
export const isPart = ({ volume }: { volume?: number }, held?: Pick<Position, "volume">): boolean =>
  volume !== undefined && held !== undefined && volume < held.volume - NOISE;

/** The positions that this program has just asked to close: a deal tells only that some expert has done it. */
export class OwnCloses {
  readonly #asked = new Map<number, number>();
  /** By ticket, the last close of which no answer came. */
  readonly #lost = new Map<number, Omit<LostClose, "ticket">>();

  note(request: TradeRequest, now: number): void {
    for (const [ticket, at] of this.#asked) if (now - at > LATE_MS) this.#asked.delete(ticket);
    for (const ticket of closing(request)) this.#asked.set(ticket, now);
  }

  noteLost({ request, held }: StoredPreview): void {
    if (request.action !== "close" || !held) return;
    this.#lost.set(request.ticket, { volume: request.volume ?? held.volume, held: held.volume });
  }

  /** For a start: these answers were lost with the program, or before its end. */
  recover(lost: readonly LostClose[]): void {
    for (const { ticket, ...close } of lost) this.#lost.set(ticket, close);
  }

  /** Whoever closes a part once more, since no answer came, closes twice as much. */
  lostWarnings({ ticket, volume: left }: Pick<Position, "ticket" | "volume">): Reason[] {
    const lost = this.#lost.get(ticket);
    return lost && left < lost.held - NOISE ? [because("close_went_through", { ticket, ...lost, left })] : [];
  }

  /** The event, with `closed_here` if it is the deal of such a close. */
  marked(event: EaEvent, now: number): EaEvent {
    const at = event.event === "deal" && event.reason === "EXPERT" && this.#asked.get(Number(event.position_id));
    return event.entry !== "IN" && at && now - at <= LATE_MS ? { ...event, closed_here: true } : event;
  }
}
