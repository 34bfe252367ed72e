import type { Side } from "../bridge/records.ts";
import { type Caller, lastingName, talkOf } from "../call/call.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";
import { requestsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;
/** Nobody can ask their user within this time: an AI that only calls again, or twice at once, hasn't. */
const ASKING_MS = 5000;

interface No {
  at: number;
  /** By the AI's talk: when something that it would have sent at once was first refused for it there. */
  readonly heldAt: Map<string | undefined, number>;
}

/** A new order is the same with other lots and levels, and as one of another type, in a grid or with several targets. */
const opening = (symbol: string, side: Side): string => `open ${side} ${symbol}`;

/** What is done to a position or an order is the same with other lots and levels, and alone or together with others. */
function deedsOf(preview: StoredPreview | Bundle): string[] {
  return requestsOf(preview).flatMap((request) => {
    if (request.action === "open") return opening(request.symbol, request.side);
    const closed = closing(request).map((ticket) => `close ${ticket}`);
    return "ticket" in request && closed.length === 0 ? `${request.action} ${request.ticket}` : closed;
  });
}

const keyOf = (deed: string, by?: Caller): string => `${lastingName(by)} ${deed}`;

/** What the user of one account has lately declined to each AI. */
export class Declined {
  /** By the AI and what it had asked for. */
  readonly #noes = new Map<string, No>();

  add(preview: StoredPreview | Bundle, now: number): void {
    if (preview.by.kind !== "ai") return;
    for (const deed of deedsOf(preview)) this.#noes.set(keyOf(deed, preview.by), { at: now, heldAt: new Map() });
  }

  /** The same has left: its user has changed their mind. */
  end(preview: StoredPreview | Bundle): void {
    for (const deed of deedsOf(preview)) this.#noes.delete(keyOf(deed, preview.by));
  }

  /** Whether a part of it was declined, or all. */
  has(preview: StoredPreview | Bundle, now: number): boolean {
    return deedsOf(preview).some((deed) => this.#find(keyOf(deed, preview.by), now));
  }

  /**
   * Whether an order that this AI would send without a preview is held: after each no once in each of its talks, so that a yes
   * can follow.
   */
  holds(symbol: string, side: Side, now: number): boolean {
    const no = this.#find(keyOf(opening(symbol, side)), now);
    if (!no) return false;
    const heldAt = no.heldAt.get(talkOf()) ?? now;
    no.heldAt.set(talkOf(), heldAt);
    return now - heldAt < ASKING_MS;
  }

  #find(key: string, now: number): No | undefined {
    const no = this.#noes.get(key);
    return no && now - no.at < REMEMBERED_MS ? no : undefined;
  }
}
