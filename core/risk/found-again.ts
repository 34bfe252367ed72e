import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { problemOf } from "../../shared/result.ts";
import { groupBy } from "../analysis/group-by.ts";
import { lotsOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, Position } from "../bridge/records.ts";
import { hasItsBroker, lineBack } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import { daysSince, type FoundOrder, foundTickets } from "../desks/find-order.ts";
import { lookUntil } from "../desks/looks.ts";
import { conditionalOf } from "../store/audit.ts";
import type { Fill, UnansweredOrder } from "../store/lost-orders.ts";
import { noteFilled, noteForReaders, noteLate, noteTrouble } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { mended } from "./missing-levels.ts";
import { unclosed } from "./ownership.ts";
import { LOST_MS } from "./persistence.ts";
import { LATE_MS } from "./unsure-orders.ts";

const DAY_S = 86_400;
/** Later nobody asks any more what became of an order. */
const ASKED_MS = 7 * DAY_S * 1000;

/**
 * Whoever finds orders again, after a lost answer or the program's end, has them looked through here. Answers what their
 * user must know of the positions, as `noteFilled` does for an order that was answered, and tells it them too, unless
 * another search was first. Whoever has sent them may be gone by now, so what is missing is set. `worst`: the worst price at
 * which they were to enter at the market.
 */
export async function noteFound(guard: TradeGuard, found: FoundOrder, worst?: number): Promise<Reason[]> {
  const { audit, opts } = guard;
  try {
    // The program may have ended after the answer and before anybody had read it.
    const news = [...(await takeNews(guard, found)), ...audit.tickets(opts.accountKey ?? "")];
    const isNews = found.positions.some(({ ticket }) => news.includes(ticket));
    const ended = found.closed.map((deal) => deal.position_id);
    return [...(await compare(guard, found.positions, isNews, worst)), ...mended(guard, ended)];
  } catch (error) {
    opts.log?.("what was found again could not be compared with its order:", errorText(error));
    return found.positions.length > 0 ? [because("levels_unchecked")] : [];
  }
}

/**
 * For lost orders that nobody else looks for, such as a single one while the program goes on, and for answered ones whose
 * positions nobody has seen since, as the program ended. Answers whether it is known by now what became of all. `isLast`: what
 * is nowhere at the broker now never came.
 */
export async function lookForLost(guard: TradeGuard, isLast = false): Promise<boolean> {
  const { audit, broker, opts } = guard;
  if (!broker.ready) return false;
  try {
    // Whoever tells of a bundle that is under way, or was cut short, looks at all of its positions together.
    if (audit.outgoing.entries(opts.accountKey ?? "").length > 0) return false;
    const lost = unsettled(guard);
    const late = lost.filter(({ token }) => isLast && guard.unsure.isLate(token, guard.now()));
    const isLinked = lost.length > 0 && (await hasItsBroker(broker));
    // An order that fills between the two reads is then met twice, and not never.
    const orders = await broker.getPendingOrders();
    const positions = await broker.getPositions();
    const [first] = lost.map(({ leftAt }) => leftAt).sort();
    const closed = first ? await closedSince(guard, first, positions) : [];
    const unseen = audit.owed.unseenLevels(opts.accountKey ?? "");
    const isClear = await noteLostOrders(guard, [...positions, ...orders, ...closed]);
    const news = [...(await takeNews(guard, { orders, positions, closed })), ...unseen];
    // One by one: each may be an order of its own.
    for (const position of positions) if (news.includes(position.ticket)) await compare(guard, [position], true);
    const unlisted = await unclosed(guard, [...new Set(closed.map(({ position_id }) => position_id))]);
    const isNews = (ticket: number) => news.includes(ticket) && !positions.some((one) => one.ticket === ticket);
    noteLate(guard, [...unseen, ...unlisted].filter(isNews));
    const over = closed.filter(({ position_id }) => !unlisted.includes(position_id));
    noteClosed(guard, lost, over, news);
    if (late.length > 0 && isClear && isLinked && (await hasItsBroker(broker))) noteAbsent(guard, late);
    return unsettled(guard).length === 0;
  } catch (error) {
    opts.log?.("could not look for lost orders:", errorText(error));
    return false;
  }
}

/**
 * Looks until it is known what became of the orders whose answers were lost. If the line stays away, the look at its return
 * finds them. `lost` are the tokens of the order that was lost just now and of what it is a part of; without them, all are
 * told of.
 */
export async function followLost(guard: TradeGuard, lost?: readonly string[]): Promise<void> {
  const { broker, opts } = guard;
  const tokens = lost ?? unsettled(guard).map((order) => order.token);
  if (!(await lookUntil(() => lookForLost(guard), Boolean, opts.lostMs))) {
    if (!(await lineBack(broker, opts.lostMs))) return;
    // A terminal that is just back may still be fetching its deals.
    do await sleep(opts.lateMs ?? LATE_MS, undefined, { ref: false });
    while (
      // What is seen there may be an order that is being sent: its answer tells.
      !(await lookForLost(guard, true)) &&
      guard.unsure.anyOut
    );
  }
  if (broker.ready) await Promise.all(tokens.map((one) => tellLookedFor(guard, one)));
}

/** For whoever still shows that nobody knows what became of it. They read the answer to the confirmation first. */
export async function tellLookedFor({ audit, opts, previews }: TradeGuard, token: string): Promise<void> {
  do await sleep(opts.lostMs ?? LOST_MS, undefined, { ref: false });
  while (previews.isUnderWay(token));
  opts.onLookedFor?.(token);
  try {
    audit.outgoing.dropLost(token);
  } catch (error) {
    opts.log?.("that a lost order was told of could not be noted:", errorText(error));
  }
}

/** The orders whose answers were lost and of which the log doesn't know yet what became of them, the oldest first. */
function unsettled({ audit, opts }: TradeGuard): UnansweredOrder[] {
  return audit.lost
    .unanswered(opts.accountKey ?? "")
    .filter(({ isLost, at }) => isLost && Date.now() - Date.parse(at) < ASKED_MS)
    .filter(({ token }) => !audit.lost.neverCame(token));
}

/** The entry deals of positions that aren't listed: most have closed again, by their stop say, before anybody looked. */
async function closedSince({ broker }: TradeGuard, at: string, positions: readonly Position[]): Promise<Deal[]> {
  const open = new Set(positions.map(({ ticket }) => ticket));
  const deals = await broker.getHistory(daysSince(at, Date.now()));
  return deals.filter((deal) => deal.entry === "IN" && !open.has(deal.position_id));
}

/** Tells of the lost orders that were sent and have closed again: no list of positions shows them. */
function noteClosed(
  guard: TradeGuard,
  lost: readonly UnansweredOrder[],
  closed: readonly Deal[],
  news: readonly number[],
): void {
  const found = ticketsOf(guard, lost);
  for (const { token, symbol, request } of lost) {
    const ticket = found.get(token);
    if (!ticket || !news.includes(ticket) || !closed.some((deal) => deal.position_id === ticket)) continue;
    const why = [because("lost_order_closed", { symbol, side: request.side, ticket })];
    noteTrouble(guard, token, why);
    guard.opts.onTrouble?.({ event: "warning", symbol, why });
  }
}

/** Tells of those that are nowhere at the broker. Should one come all the same, whoever finds it knows better. */
function noteAbsent(guard: TradeGuard, lost: readonly UnansweredOrder[]): void {
  const found = ticketsOf(guard, lost);
  for (const order of lost) {
    // Another look may have told of it meanwhile.
    if (found.get(order.token) || guard.audit.lost.neverCame(order.token)) continue;
    const why = noteUnsent(guard, order);
    const conditional = conditionalOf(order.token);
    guard.opts.onTrouble?.({ event: "warning", symbol: order.symbol, why, conditional });
  }
}

const ticketsOf = ({ audit, opts }: TradeGuard, orders: readonly UnansweredOrder[]) =>
  audit.sentWith(
    orders.map(({ token }) => token),
    opts.accountKey ?? "",
  );

/** Writes down that an order whose answer was lost never came to the broker. */
export function noteUnsent(
  guard: TradeGuard,
  { token, symbol, request }: Pick<UnansweredOrder, "token" | "symbol" | "request">,
): Reason[] {
  const why = [because("lost_order_absent", { symbol, side: request.side, volume: request.volume })];
  const row = { token, action: "open", symbol, request, detail: problemOf(new Refusal(why)) };
  asProgram(() => guard.auditSafe("failed", { ...row, account: guard.opts.accountKey }));
  guard.unsure.found(token);
  return why;
}

/** The tickets of the lost orders among these of which nobody has told their user yet; from now on, somebody has. */
async function takeNews(guard: TradeGuard, found: FoundOrder): Promise<number[]> {
  const { positions, orders, closed } = found;
  await noteLostOrders(guard, [...positions, ...orders, ...closed]);
  for (const [ticket, entries] of groupBy(closed, (deal) => deal.position_id)) {
    const volume = lotsOf(entries);
    const price = sum(entries, (deal) => deal.price * deal.volume) / volume;
    noteFill(guard, ticket, { deal: entries[0].ticket, fill_price: price, filled_volume: volume });
  }
  return guard.audit.lost.takeUntold(guard.opts.accountKey ?? "", foundTickets(found));
}

/** What the lost answer would have told of this order; the token of its preview, if its answer was lost. */
function noteFill({ audit, opts }: TradeGuard, ticket: number, fill: Fill): string | undefined {
  try {
    return audit.lost.noteFill(opts.accountKey ?? "", ticket, fill);
  } catch (error) {
    opts.log?.(`how much of ${ticket} was filled could not be noted:`, errorText(error));
    return undefined;
  }
}

/** Compares positions with the orders that opened them. */
async function compare(
  guard: TradeGuard,
  positions: readonly Position[],
  isNews: boolean,
  worst_price?: number,
): Promise<Reason[]> {
  const { audit, broker, opts } = guard;
  if (positions.length === 0) return [];
  const tickets = positions.map(({ ticket }) => ticket);
  const asked = audit.askedWith(opts.accountKey ?? "", tickets);
  const first = Math.min(...positions.map(({ time }) => time));
  const deals = await broker
    .getAccount()
    .then(({ server_time }) => broker.getHistory(Math.ceil((server_time - first) / DAY_S) + 1))
    .catch((error): Deal[] => {
      opts.log?.("how much of a found order was filled could not be read:", errorText(error));
      return [];
    });
  const opened = positions.map(({ ticket, volume, price_open: fill_price }) => {
    // A part of the position may have closed since.
    const entries = deals.filter((deal) => deal.entry === "IN" && deal.position_id === ticket);
    return { ticket, fill: { deal: entries[0]?.ticket, fill_price, filled_volume: lotsOf(entries) || volume } };
  });
  const [token, ...others] = opened.map(({ ticket, fill }) => noteFill(guard, ticket, fill));
  const carried = opened.flatMap(({ ticket, fill: { filled_volume } }) => {
    const order = asked.get(ticket);
    return order ? { reply: { order: ticket, filled_volume }, order: { ...order, worst_price } } : [];
  });
  const why = await noteFilled(guard, carried, isNews);
  // What there is to say of several is told by whoever has found them together.
  if (!token || others.length > 0) return why;
  if (isNews) noteForReaders(guard, token, carried, why);
  else noteTrouble(guard, token, why);
  return why;
}
