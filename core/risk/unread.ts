import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OpenRequest } from "../bridge/records.ts";
import { type LostOrder, lastingName, theCall } from "../call/call.ts";
import type { TradeGuard } from "./guard.ts";
import { entriesBeforeOrder } from "./ownership.ts";
import { addingWarnings, conditionalsLike, doubtsOf, oppositeWarnings, unsureLike } from "./previews/new-order.ts";
import { holdingsOn } from "./stop-out.ts";

/** Whoever asks for the same later than this may have forgotten what it was told. */
const REMEMBERED_MS = 10 * 60_000;

/** Tickets, conditional orders, tokens of what a kill cut short, and orders whose answers were lost. */
type Known = readonly unknown[];

/** What each AI was told of an account's positions and waiting orders, instead of sending its own order at once. */
export class ToldFirst {
  /** By the AI, the symbol and the side of its order. */
  readonly #told = new Map<string, { at: number; nth: number; known: Known }>();
  #times = 0;
  readonly #looks = new Map<string | undefined, { at: number; lost: readonly LostOrder[] }>();

  /** This AI's order was refused until it has looked for these: it knows what became of them once it asks again. */
  look(ai: string | undefined, at: number, lost: readonly LostOrder[]): void {
    this.#looks.set(ai, { at, lost });
  }

  /** Whether that was lately, and for an order like this one; it counts for one order. */
  hasLooked(ai: string | undefined, now: number, { symbol, side }: Pick<OpenRequest, "symbol" | "side">): boolean {
    const look = this.#looks.get(ai);
    this.#looks.delete(ai);
    if (!look || now - look.at >= REMEMBERED_MS) return false;
    // It may lack what the broker appends to its names.
    const isOf = (lost: string) => lost !== "" && symbol.toUpperCase().startsWith(lost.trim().toUpperCase());
    return look.lost.some((order) => order.side === side && isOf(order.symbol));
  }

  /** How often anybody was told by now. */
  get times(): number {
    return this.#times;
  }

  tell(order: string, at: number, known: Known): void {
    this.#times += 1;
    this.#told.set(order, { at, nth: this.#times, known });
  }

  /** `read`: how often anybody had been told when its AI made the call. What it was told later it hadn't read yet. */
  knows(order: string, now: number, read: number, all: Known): boolean {
    const told = this.#told.get(order);
    if (!told || told.nth > read || now - told.at >= REMEMBERED_MS) return false;
    return all.every((one) => told.known.includes(one));
  }
}

/**
 * A preview tells an AI that its order adds to what is there, or goes against it. One that goes without a preview is refused
 * once for that: asked for again, it is meant. To be asked in the order's own turn, when all before it have ended.
 */
export async function unmeantProblems(guard: TradeGuard, request: OpenRequest): Promise<Reason[]> {
  const { by, begun } = theCall();
  // A click in the window has the user's permission for itself.
  if (by.kind !== "ai" || by.click) return [];
  const { symbol, side } = request;
  const ai = lastingName(by);
  await guard.broker.prime({ symbol });
  const earlier = guard.mode === "LIVE" ? unsureLike(guard, request, await entriesBeforeOrder(guard)) : undefined;
  const holdings = await holdingsOn(guard.broker, symbol);
  const against = oppositeWarnings(request, symbol, holdings);
  const adding = [
    ...(earlier ? doubtsOf(guard, request, earlier, true) : []),
    ...addingWarnings(guard, side, symbol, holdings),
  ];
  const hasLooked = guard.toldFirst.hasLooked(ai, guard.now(), request);
  const why = hasLooked ? against : [...adding, ...against];
  const ticketsOf = (some: typeof holdings) => some.map(({ ticket }) => ticket);
  const conditionals = conditionalsLike(guard, side, symbol).map(({ id }) => `conditional ${id}`);
  const all = [
    ...ticketsOf(holdings),
    ...conditionals,
    ...(earlier ? [...earlier.arrived, ...earlier.lost, ...earlier.cut] : []),
  ];
  const opposite = ticketsOf(holdings.filter((held) => held.side !== side));
  const order = JSON.stringify([ai, symbol, side]);
  const isMeant = guard.toldFirst.knows(order, guard.now(), begun.told ?? 0, hasLooked ? opposite : all);
  if (why.length === 0 || isMeant) return [];
  guard.toldFirst.tell(order, guard.now(), all);
  return [because("order_unmeant", { why })];
}
