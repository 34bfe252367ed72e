import type { HeldOrders } from "../../../shared/refusals/orders.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { exact, sum } from "../../analysis/sum.ts";
import type { OpenRequest, OrderType, Side } from "../../bridge/records.ts";
import { talkOf, theCall } from "../../call/call.ts";
import type { TradeGuard } from "../guard.ts";
import type { AssistantEntries } from "../ownership.ts";
import { type Holding, holdingsOn } from "../stop-out.ts";
import type { OutOrder } from "../unsure-orders.ts";
import { ASKED_AGAIN_MS } from "./prepared.ts";

/** How long an entry counts as new. */
const RECENT_S = 600;

/** Two waiting orders whose prices differ by less than this part of them may be one that was asked for twice. */
const SAME_PRICE = 0.001;

/** The orders of the same symbol and side whose answers were lost, as far as their user hasn't been told of them. */
export function unsureLike(
  guard: TradeGuard,
  request: Pick<OpenRequest, "symbol" | "side">,
  entries: AssistantEntries,
) {
  const { audit, opts, previews, unsure } = guard;
  const { symbol, side } = request;
  const { by } = theCall();
  // Its user has seen what became of theirs, and a click is their own.
  const goneSince = by.kind === "ai" && !by.click ? guard.now() - ASKED_AGAIN_MS : undefined;
  const found = unsure.foundLike(request, [...entries.positions, ...entries.orders], talkOf(), goneSince);
  const isKnown = (token: string) => unsure.isTold(token) || unsure.isFound(token);
  const cut = audit.outgoing
    .entries(opts.accountKey ?? "")
    .filter((each) => each.symbol === symbol && (each.request.side ?? side) === side)
    .flatMap(({ token }) => (previews.wasConfirmed(token) || isKnown(token) ? [] : token));
  const out = [...unsure.lostLike(request).map(({ token }) => token), ...cut];
  const closed = found.flatMap(({ fate, token }) => (fate === "closed" ? token : []));
  return { found, out, earlier: [...found.map(({ token }) => token), ...out], closed };
}

/** A quick order waits for its turn behind one that is on its way, so only lost ones count there. */
export function doubtsOf(
  { audit, opts, turns, unsure }: TradeGuard,
  request: Pick<OpenRequest, "symbol" | "side">,
  { found, out }: ReturnType<typeof unsureLike>,
  quick: boolean,
): Reason[] {
  const { symbol, side } = request;
  const ticketsOf = (fate: OutOrder["fate"]) => found.flatMap((order) => (order.fate === fate ? order.ticket! : []));
  const [open, closed] = [ticketsOf("arrived"), ticketsOf("closed")];
  const ended = closed.length > 0 ? audit.endedBy(opts.accountKey ?? "", closed) : {};
  const isOut = out.length > 0 || (!quick && (turns.hasLike(request) || unsure.hasLike(request)));
  return [
    ...(open.length > 0 ? [because("order_arrived", { symbol, side, tickets: open })] : []),
    ...(closed.length > 0 ? [because("order_closed_since", { symbol, side, tickets: closed, ...ended })] : []),
    ...(isOut ? [because("order_still_out", { symbol, side })] : []),
  ];
}

const isNear = (one: number, price: number): boolean => Math.abs(one - price) <= price * SAME_PRICE;

/** For an order that enters at this price: what is there already, and stays. */
export function addingWarnings(
  guard: TradeGuard,
  side: Side,
  symbol: string,
  price: number,
  holdings: readonly Holding[],
  now: number,
): Reason[] {
  const { by } = theCall();
  const orders = conditionalsLike(guard, side, symbol).filter(
    ({ order, condition }) =>
      by.kind === "ai" || (by.kind === "owner" && isNear(order.price ?? condition.level, price)),
  );
  const conditional = orders.length > 0 ? [because("adds_to_conditional", { symbol, orders })] : [];
  return [...heldWarnings(side, symbol, price, holdings, now), ...conditional];
}

/** The conditional orders of the same side that wait. One whose condition has come true is no addition to the others. */
export const conditionalsLike = ({ opts }: TradeGuard, side: Side, symbol: string) =>
  theCall().arranged ? [] : (opts.conditionalsOn?.(symbol) ?? []).filter(({ order }) => order.side === side);

/**
 * What still waits where a new order enters may be the same one, whenever it was placed: its user may have forgotten it. An
 * AI's user also asks for a change of what is there ("make it half"), and a new order doesn't change that but adds to it. In AI
 * Chat that may be meant at any time. Other AIs may build up a position by themselves, and are told only of what is new, also by
 * their user's own hand in MT5. `now` is the broker's time.
 */
export function heldWarnings(
  side: Side,
  symbol: string,
  price: number,
  holdings: readonly Holding[],
  now: number,
): Reason[] {
  const { by } = theCall();
  const like = holdings.filter((held) => held.side === side);
  const isSame = ({ waits, from }: Holding) => waits !== undefined && isNear(from, price);
  if (by.kind === "owner") {
    const same = like.filter(isSame);
    return same.length > 0 ? [because("adds_to_held", { symbol, orders: byType(side)(same) })] : [];
  }
  if (by.kind !== "ai" || like.length === 0) return [];
  const recent = like.filter(({ since }) => since !== undefined && now - since < RECENT_S);
  const older = like.filter((held) => !recent.includes(held) && (by.client === "chat" || isSame(held)));
  const [orders, before] = [recent, older].map(byType(side));
  if (recent.length > 0) return [because("adds_to_recent", { symbol, orders, ...(older.length > 0 && { before }) })];
  return older.length > 0 ? [because("adds_to_held", { symbol, orders: before })] : [];
}

/**
 * What others than the desks have opened or placed on this side since one of these began to look for its order, so long ago:
 * it may be the same trade, made by hand meanwhile. `told`: the tickets of which its user knows.
 */
export async function heldSince(
  { broker: { checked }, opts }: TradeGuard,
  { symbol, side }: Pick<OpenRequest, "symbol" | "side">,
  ms: number,
  told: readonly number[] = [],
): Promise<HeldOrders[]> {
  const [holdings, { server_time: now }] = await Promise.all([holdingsOn(checked, symbol), checked.getAccount()]);
  const isOfDesk = (ticket: number) => (opts.teamCase?.(ticket) ?? opts.watchOf?.(ticket)) !== undefined;
  const isNew = ({ ticket, since = 0 }: Holding) =>
    since >= now - ms / 1000 && !told.includes(ticket!) && !isOfDesk(ticket!);
  return byType(side)(holdings.filter((held) => held.side === side && isNew(held)));
}

const byType = (side: Side) => (entries: readonly Holding[]) =>
  [...new Set(entries.map(({ waits }) => waits))].map((waits) => {
    const alike = entries.filter((held) => held.waits === waits);
    return {
      type: waits ?? side,
      volume: exact(sum(alike, ({ volume }) => volume)),
      tickets: alike.map(({ ticket }) => ticket!),
      prices: waits ? alike.map(({ from }) => from) : [],
    };
  });

/** The open positions that an order of this side goes against. */
export const openAgainst = (side: Side, holdings: readonly Holding[]) =>
  holdings.filter((held) => held.isOpen && held.side !== side);

/** An order against what is open, or a breakout order against one that waits on the other side. */
export function oppositeWarnings(
  { broker }: Pick<TradeGuard, "broker">,
  { type, side }: { type: OrderType; side: Side },
  symbol: string,
  holdings: readonly Holding[],
): Reason[] {
  const opposite = holdings.filter((held) => held.side !== side);
  const open = openAgainst(side, holdings);
  const warnings: Reason[] = [];
  if (open.length > 0) {
    const untold = broker.knownNetting() === undefined && { untold: true };
    const facts = { symbol, held: open[0].side, volume: exact(sum(open, (one) => one.volume)), ...untold };
    const level = type === "limit" ? "TP" : "SL";
    warnings.push(
      type === "market" ? because("opposite_held", facts) : because("opposite_filled", { ...facts, level }),
    );
  }
  const breakout = opposite.find((held) => held.waits?.includes("_STOP"));
  if (!type.startsWith("stop") || !breakout) return warnings;
  const waits = breakout.waits!.replaceAll("_", " ");
  return [...warnings, because("opposite_waits", { symbol, waits, price: breakout.from })];
}
