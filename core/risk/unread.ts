import { because } from "../../shared/refusals/refusals.ts";
import { lastingName, theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { addingWarnings, type NewOrder, oppositeWarnings } from "./previews/new-order.ts";
import { holdingsOn } from "./stop-out.ts";

/** Whoever asks for the same later than this may have forgotten what it was told. */
const REMEMBERED_MS = 10 * 60_000;

type Tickets = readonly (number | undefined)[];

/** What each AI was told of an account's positions and waiting orders, instead of sending its own order at once. */
export class ToldFirst {
  /** By the AI, the symbol and the side of its order. */
  readonly #told = new Map<string, { at: number; nth: number; tickets: Tickets }>();
  #times = 0;
  readonly #looks = new Map<string | undefined, number>();

  /** This AI's order was refused until it has looked for an earlier one: it knows what is there once it asks again. */
  look(ai: string | undefined, at: number): void {
    this.#looks.set(ai, at);
  }

  /** Whether that was lately; it counts for one order. */
  hasLooked(ai: string | undefined, now: number): boolean {
    const at = this.#looks.get(ai) ?? Number.NEGATIVE_INFINITY;
    this.#looks.delete(ai);
    return now - at < REMEMBERED_MS;
  }

  /** How often anybody was told by now. */
  get times(): number {
    return this.#times;
  }

  tell(order: string, at: number, tickets: Tickets): void {
    this.#times += 1;
    this.#told.set(order, { at, nth: this.#times, tickets });
  }

  /** `read`: how often anybody had been told when its AI made the call. What it was told later it hadn't read yet. */
  knows(order: string, now: number, read: number, tickets: Tickets): boolean {
    const told = this.#told.get(order);
    if (!told || told.nth > read || now - told.at >= REMEMBERED_MS) return false;
    return tickets.every((ticket) => told.tickets.includes(ticket));
  }
}

/**
 * A preview tells an AI that its order adds to what is there, or goes against it. One that goes without a preview is refused
 * once for that: asked for again, it is meant.
 */
export async function holdUnread(
  guard: TradeGuard,
  { symbol, side, type }: Pick<NewOrder, "symbol" | "side" | "type">,
  /** `times` of `toldFirst` as the call began. */
  read: number,
): Promise<void> {
  const { by } = theCall();
  // A click in the window has the user's permission for itself.
  if (by.kind !== "ai" || by.click || guard.toldFirst.hasLooked(lastingName(by), guard.now())) return;
  await guard.broker.prime({ symbol });
  const holdings = await holdingsOn(guard.broker, symbol);
  const why = [...addingWarnings(guard, side, symbol, holdings), ...oppositeWarnings({ type, side }, symbol, holdings)];
  const order = JSON.stringify([lastingName(by), symbol, side]);
  const tickets = holdings.map(({ ticket }) => ticket);
  if (why.length === 0 || guard.toldFirst.knows(order, guard.now(), read, tickets)) return;
  guard.toldFirst.tell(order, guard.now(), tickets);
  throw guard.refusal({ action: "open", symbol, side }, symbol, [because("order_unmeant", { why })]);
}
