import type { PreviewSubject } from "../../shared/orders.ts";
import { type Caller, lastingName } from "../call/call.ts";

/** Whoever asks for the same later than this has thought of it anew. */
const REMEMBERED_MS = 10 * 60_000;
/** Nobody can ask their user within this time: an AI that only calls again, or twice at once, hasn't. */
const ASKING_MS = 5000;

interface No {
  at: number;
  /** When something that the AI would have sent at once was refused for it. */
  heldAt?: number;
}

/** A new order is the same with other lots and levels, and as one of another type, in a grid or with several targets. */
function keyOf(by: Caller, { action, symbol, side, ...rest }: PreviewSubject): string {
  const opens = action === "open" || action === "grid";
  return JSON.stringify([lastingName(by), symbol, side, opens ? "open" : [action, rest]]);
}

/** What the user of one account has lately declined to each AI. */
export class Declined {
  readonly #noes = new Map<string, No>();

  add(by: Caller, about: PreviewSubject, now: number): void {
    if (by.kind === "ai") this.#noes.set(keyOf(by, about), { at: now });
  }

  /** The same has left: its user has changed their mind. */
  end(by: Caller, about: PreviewSubject): void {
    this.#noes.delete(keyOf(by, about));
  }

  has(by: Caller, about: PreviewSubject, now: number): boolean {
    return this.#find(by, about, now) !== undefined;
  }

  /** Whether an order that this AI would send without a preview is held: once after each no, so that a yes can follow. */
  holds(by: Caller, about: PreviewSubject, now: number): boolean {
    const no = this.#find(by, about, now);
    if (!no) return false;
    no.heldAt ??= now;
    return now - no.heldAt < ASKING_MS;
  }

  #find(by: Caller, about: PreviewSubject, now: number): No | undefined {
    const no = this.#noes.get(keyOf(by, about));
    return no && now - no.at < REMEMBERED_MS ? no : undefined;
  }
}
