import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Side } from "../bridge/records.ts";
import { type Caller, lastingName, talkOf } from "../call/call.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { StoredPreview } from "./open-previews.ts";
import { changedLevels } from "./previews/prepared.ts";
import { previewsOf, ticketsOf } from "./turns.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;
/** Nobody can ask their user within this time: an AI that only calls again, or twice at once, hasn't. */
const ASKING_MS = 5000;

interface No {
  at: number;
  /** By the AI's talk: when it was first held back there, and so told of the no. */
  readonly heldAt: Map<string | undefined, number>;
  /** Whether its user is still to answer the slip once more, since they had pressed before they could read it. */
  readonly isAsked?: () => boolean;
}

/** What an order does: it opens something, or is done to the position or order with this ticket. */
export type Deed = { name: string } & ({ symbol: string; side: Side } | { ticket: number });

/** A new order is the same with other lots and levels, and as one of another type, in a grid or with several targets. */
export const opening = (symbol: string, side: Side): Deed => ({ name: `open ${side} ${symbol}`, symbol, side });

/** Closing a position is the same in part or as a whole, and alone or together with others. */
export const closingOf = (ticket: number): Deed => ({ name: `close ${ticket}`, ticket });

/** Whose stop is not to be loosened may still be protected, and so may one whose target is to stay. */
function changesOf(preview: StoredPreview): string[] {
  const way = preview.raisesRisk ? "risk more" : "protect";
  if (preview.request.action === "auto") return [way];
  return Object.keys(changedLevels(preview) ?? {}).map((level) => (level === "tp" ? level : `${way} ${level}`));
}

function deedsOf(confirmed: StoredPreview | Bundle): Deed[] {
  return previewsOf(confirmed).flatMap((preview) => {
    const { request } = preview;
    if (request.action === "open") return opening(request.symbol, request.side);
    const tickets = ticketsOf(request);
    if (request.action === "close" || request.action === "close_many") return tickets.map(closingOf);
    const deeds = request.action === "cancel" ? ["cancel"] : changesOf(preview);
    return tickets.flatMap((ticket) => deeds.map((deed) => ({ name: `${deed} ${ticket}`, ticket })));
  });
}

const keyOf = ({ name }: Deed, by?: Caller): string => `${lastingName(by)} ${name}`;

/** What the user of one account has lately declined to each AI. */
export class Declined {
  /** By the AI and what it had asked for. */
  readonly #noes = new Map<string, No>();

  add(preview: StoredPreview | Bundle, now: number, isAsked?: () => boolean): void {
    if (preview.by.kind !== "ai") return;
    for (const deed of deedsOf(preview))
      this.#noes.set(keyOf(deed, preview.by), { at: now, heldAt: new Map(), isAsked });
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
   * Why this AI, which no preview has told of its user's no, is held back: after each no once in each of its talks, so that a
   * yes can follow.
   */
  whyHeld(what: StoredPreview | Bundle | readonly Deed[], now: number): Reason | undefined {
    const deeds = "token" in what ? deedsOf(what) : what;
    const held = deeds.filter((deed) => {
      const no = this.#find(keyOf(deed), now);
      if (!no) return false;
      const heldAt = no.heldAt.get(talkOf()) ?? now;
      no.heldAt.set(talkOf(), heldAt);
      return now - heldAt < ASKING_MS || no.isAsked?.();
    });
    const [order] = held.flatMap((deed) => ("symbol" in deed ? deed : []));
    if (order) return because("declined_ask_first", { symbol: order.symbol, side: order.side });
    const tickets = new Set(held.flatMap((deed) => ("ticket" in deed ? deed.ticket : [])));
    return tickets.size > 0 ? because("declined_deed_ask_first", { tickets: [...tickets] }) : undefined;
  }

  #find(key: string, now: number): No | undefined {
    const no = this.#noes.get(key);
    return no && now - no.at < REMEMBERED_MS ? no : undefined;
  }
}
