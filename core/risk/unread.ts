import type { HeldOrders, WaitingConditional } from "../../shared/refusals/orders.ts";
import { because, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { OpenRequest } from "../bridge/records.ts";
import { resolveSymbol } from "../broker/symbol-names.ts";
import { type LostOrder, talkOf, theCall } from "../call/call.ts";
import { steadyNow } from "../steady-clock.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { limitsLeftWarnings, untoldWarnings } from "./checks.ts";
import type { Costly } from "./costly.ts";
import type { TradeGuard } from "./guard.ts";
import { asKnown, justClosed, reopens } from "./just-closed.ts";
import type { StoredPreview } from "./open-previews.ts";
import { entriesBeforeOrder } from "./ownership.ts";
import { addingWarnings, conditionalsLike, doubtsOf, oppositeWarnings, unsureLike } from "./previews/beside.ts";
import { holdingsOn } from "./stop-out.ts";

/** Whoever asks for the same later than this may have forgotten what it was told. */
const REMEMBERED_MS = 10 * 60_000;

/** Tickets, conditional orders, and the tokens of orders whose answers were lost. */
type Known = readonly unknown[];

/** Lots that are worked out from a risk change with the price. */
const ALIKE = 1.2;

/**
 * When an AI last read what it was told, if that is known. A model may ask for several things in one reply, and a press may
 * wait in the window until the one before it is answered.
 */
function lastRead(): number {
  const { press, thread } = theCall();
  const { read = Number.POSITIVE_INFINITY } = press?.thread ?? thread ?? {};
  return Math.min(read, press?.at ?? read);
}

/** What each AI was told, in its own talk, of an account's positions and waiting orders, instead of sending its own order at once. */
export class ToldFirst {
  /** By the AI's talk, its call, and the symbol and the side of its order. */
  readonly #told = new Map<string, { at: number; since: number; nth: number; known: Known; lots: number }>();
  #times = 0;

  /** How often anybody was told by now. */
  get times(): number {
    return this.#times;
  }

  /** `lots`: those of the order that wasn't sent. */
  tell(order: string, at: number, known: Known, lots = Number.POSITIVE_INFINITY): void {
    this.#times += 1;
    this.#told.set(order, { at, since: steadyNow(), nth: this.#times, known, lots });
  }

  /**
   * `read`: how often anybody had been told when its AI made the call. What it was told later it hadn't read yet. An order of
   * more lots isn't the one that it was told to ask for again.
   */
  knows(order: string, now: number, read: number, all: Known, lots: number): boolean {
    const told = this.#told.get(order);
    if (!told || told.nth > read || told.since > lastRead()) return false;
    if (now - told.at >= REMEMBERED_MS || lots > told.lots * ALIKE) return false;
    return all.every((one) => told.known.includes(one));
  }
}

/** The calls that send an order of which nobody reads beforehand. Being told at one is no yes to the other. */
type UnreadCall = "quick_order" | "place_bracket_order" | "ui_click" | "set_conditional_order";

const keyOf = ({ symbol, side }: Pick<OpenRequest, "symbol" | "side">, call: UnreadCall | "look") =>
  JSON.stringify([talkOf(), call, symbol, side]);

/** What an order of this side adds to, or goes against. */
async function beside(guard: TradeGuard, request: Pick<OpenRequest, "symbol" | "side">) {
  const { symbol, side } = request;
  await guard.broker.prime({ symbol, history: true });
  const unsure = guard.mode === "LIVE" ? unsureLike(guard, request, await entriesBeforeOrder(guard)) : undefined;
  const out = unsure?.out ?? [];
  const holdings = await holdingsOn(guard.broker, symbol);
  const same = [
    ...holdings.filter((held) => held.side === side).map(({ ticket }) => ticket),
    ...conditionalsLike(guard, side, symbol).map(({ id }) => `conditional ${id}`),
    ...(unsure?.found ?? []).map(({ ticket }) => ticket),
    ...out,
  ];
  return { unsure, out, holdings, same };
}

/**
 * This AI has looked for an order whose answer was lost: that it may still come is no news any more. That something is there
 * still is, since no list tells what came of that order.
 */
export async function noteLook(guard: TradeGuard, { symbol: text, side, partly }: LostOrder): Promise<void> {
  if (side !== "BUY" && side !== "SELL") return;
  const symbol = await resolveSymbol(guard.broker, text);
  const { same, out } = await beside(guard, { symbol, side });
  guard.toldFirst.tell(keyOf({ symbol, side }, "look"), guard.now(), out);
  // It was told which part of its entry is missing beside the others.
  const { rest } = (partly?.facts ?? {}) as { rest?: { volume: number } };
  if (rest) guard.toldFirst.tell(keyOf({ symbol, side }, "place_bracket_order"), guard.now(), same, rest.volume);
}

/** What whoever sends this order must know of what is there, and all that this is about. `out`: what of it may still come. */
export async function unreadBeside(
  guard: TradeGuard,
  request: Pick<OpenRequest, "symbol" | "side" | "type" | "price"> & { comment?: string },
): Promise<{ why: Reason[]; all: Known; out: Known; price: number }> {
  const { symbol, side } = request;
  const { unsure, out, holdings, same } = await beside(guard, request);
  const [{ server_time }, { bid, ask }] = await Promise.all([
    guard.broker.checked.getAccount(),
    guard.broker.checked.getSymbolInfo(symbol),
  ]);
  const closed = await justClosed(guard, request);
  const price = request.price ?? (side === "BUY" ? ask : bid);
  const left = limitsLeftWarnings(guard);
  const grid = gridIdOf(request.comment);
  const joins =
    grid !== undefined && (await guard.listGrids()).some((one) => one.grid_id === grid && one.side === side);
  const why = [
    ...left,
    ...(unsure ? doubtsOf(guard, request, unsure, true) : []),
    ...addingWarnings(guard, side, symbol, price, holdings, server_time),
    ...(joins ? [because("joins_grid", { symbol, side })] : []),
    ...oppositeWarnings(guard, request, symbol, holdings),
    ...(await untoldWarnings(guard, symbol)),
    ...reopens(request, closed),
  ];
  const opposite = holdings.filter((held) => held.side !== side).map(({ ticket }) => ticket);
  return { why, all: [...left.map(toAi), ...same, ...opposite, ...closed.map(asKnown)], out, price };
}

/** Whether this AI had been told of all this when it made its call. */
const hasRead = (guard: TradeGuard, order: string, known: Known, lots = 0): boolean =>
  guard.toldFirst.knows(order, guard.now(), theCall().begun.told ?? 0, known, lots);

/**
 * Holds an order once for what its AI hasn't read: asked for again, it is meant. `known`: all that this is about.
 */
function holdOnce(guard: TradeGuard, order: string, lots: number, why: readonly Reason[], known: Known): Reason[] {
  if (why.length === 0 || hasRead(guard, order, known, lots)) return [];
  guard.toldFirst.tell(order, guard.now(), known, lots);
  return [because("order_unmeant", { why })];
}

const NOT_COSTLY: Costly = { why: [], by: [] };
const knownOf = ({ why, by }: Costly): Known => why.map(({ code }) => JSON.stringify([code, ...by]));

/** Whether nobody reads of an order before it is sent. A click on some buttons prepares one and confirms it at once. */
export const isUnread = ({ unread, press }: Pick<StoredPreview, "unread" | "press">): boolean =>
  unread !== undefined || (press !== undefined && press === theCall().press);

/** For the answer to an order that nobody has read of: asked for again minutes later, it may be the same one by mistake. */
function addedTo(symbol: string, why: readonly Reason[]): Reason[] {
  const orders = why.flatMap(({ code, facts }) => {
    const { orders, before = [] } = facts as { orders: readonly HeldOrders[]; before?: readonly HeldOrders[] };
    return code === "adds_to_recent" || code === "adds_to_held" ? [...orders, ...before] : [];
  });
  const set = why.flatMap(({ code, facts }) =>
    code === "adds_to_conditional" ? (facts as { orders: readonly WaitingConditional[] }).orders : [],
  );
  return orders.length + set.length > 0 ? [because("added_to", { symbol, orders, set })] : [];
}

/**
 * A preview tells an AI that its order adds to what is there, goes against it, or surely costs its user. One that goes without
 * a preview is refused once for that. To be asked in the order's own turn, when all before it have ended.
 */
export async function unmeantProblems(
  guard: TradeGuard,
  request: OpenRequest,
  preview: Pick<StoredPreview, "bracket" | "unread" | "costly" | "addedTo">,
): Promise<Reason[]> {
  const { by, arranged, agreedBeside } = theCall();
  const { bracket, unread: lots = request.volume, costly = NOT_COSTLY } = preview;
  // Of a conditional order that comes true, its maker read this when it was set, and nobody is there to ask again.
  if (by.kind !== "ai" || arranged) return [];
  const { why, all, out } = await unreadBeside(guard, request);
  // Its user has read all of this in the question, and nothing has come since.
  if (agreedBeside && all.every((one) => agreedBeside.includes(one))) return [];
  preview.addedTo = addedTo(request.symbol, why);
  const order = keyOf(request, by.click ? "ui_click" : bracket ? "place_bracket_order" : "quick_order");
  const looked = hasRead(guard, keyOf(request, "look"), out) ? out : [];
  const news = looked.length > 0 ? why.filter(({ code }) => code !== "order_still_out") : why;
  const known = all.filter((one) => !looked.includes(one));
  return holdOnce(guard, order, lots, [...costly.why, ...news], [...known, ...knownOf(costly)]);
}

/**
 * The same for a conditional order, which nobody reads when its condition comes true. `beside`: what it adds to or goes against,
 * which its answer tells as well, and the tickets of all that is there.
 */
export function unmeantConditional(
  guard: TradeGuard,
  { volume, ...order }: Pick<OpenRequest, "symbol" | "side" | "volume">,
  costly: Costly,
  beside: { why: readonly Reason[]; all: Known },
): Reason[] {
  const { by, agreedBeside } = theCall();
  if (by.kind !== "ai" || by.click) return [];
  if (agreedBeside && beside.all.every((one) => agreedBeside.includes(one))) return [];
  const known = [...beside.all, ...knownOf(costly)];
  return holdOnce(guard, keyOf(order, "set_conditional_order"), volume, [...costly.why, ...beside.why], known);
}
