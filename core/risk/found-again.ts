import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { lotsOf } from "../analysis/positions.ts";
import type { Deal, Position } from "../bridge/records.ts";
import { type FoundOrder, foundTickets } from "../desks/find-order.ts";
import { lookUntil } from "../desks/looks.ts";
import { noteFilled, noteSeen } from "./filled.ts";
import type { TradeGuard } from "./guard.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { mended } from "./missing-levels.ts";

const DAY_S = 86_400;

/**
 * Whoever finds orders again, after a lost answer or the program's end, has them looked through here. Answers what their
 * user must know of the positions, as `noteFilled` does for an order that was answered, and tells it them too, unless
 * another search was first. Whoever has sent them may be gone by now, so what is missing is set.
 */
export async function noteFound(guard: TradeGuard, found: FoundOrder): Promise<Reason[]> {
  const { audit, opts } = guard;
  try {
    // The program may have ended after the answer and before anybody had read it.
    const news = [...(await takeNews(guard, found)), ...audit.tickets(opts.accountKey ?? "")];
    const isNews = found.positions.some(({ ticket }) => news.includes(ticket));
    const ended = found.closed.map((deal) => deal.position_id);
    return [...(await compare(guard, found.positions, isNews)), ...mended(guard, ended)];
  } catch (error) {
    opts.log?.("what was found again could not be compared with its order:", errorText(error));
    return found.positions.length > 0 ? [because("levels_unchecked")] : [];
  }
}

/**
 * For lost orders that nobody else looks for, such as a single one while the program goes on, and for answered ones whose
 * positions nobody has seen since, as the program ended.
 */
export async function lookForLost(guard: TradeGuard): Promise<void> {
  const { audit, broker, opts } = guard;
  if (!broker.ready) return;
  try {
    // Whoever tells of a bundle that is under way, or was cut short, looks at all of its positions together.
    if (audit.entries(opts.accountKey ?? "").length > 0) return;
    // An order that fills between the two reads is then met twice, and not never.
    const orders = await broker.getPendingOrders();
    const positions = await broker.getPositions();
    const unseen = audit.unseenLevels(opts.accountKey ?? "");
    const news = [...(await takeNews(guard, { orders, positions, closed: [] })), ...unseen];
    // One by one: each may be an order of its own.
    for (const position of positions) if (news.includes(position.ticket)) await compare(guard, [position], true);
    const ended = unseen.filter((ticket) => !positions.some((position) => position.ticket === ticket));
    if (ended.length > 0) noteSeen(guard, ended);
  } catch (error) {
    opts.log?.("could not look for lost orders:", errorText(error));
  }
}

/** Looks for an order whose answer was lost just now. If the line stays away, the look at its return finds it. */
export async function followLost(guard: TradeGuard, token: string): Promise<void> {
  const { audit, opts } = guard;
  const look = async () => {
    await lookForLost(guard);
    return typeof audit.sentWith([token], opts.accountKey ?? "").get(token) === "number";
  };
  await lookUntil(look, Boolean, opts.lostMs);
}

/** The tickets of the lost orders among these of which nobody has told their user yet; from now on, somebody has. */
async function takeNews(guard: TradeGuard, found: FoundOrder): Promise<number[]> {
  const { positions, orders, closed } = found;
  await noteLostOrders(guard, [...positions, ...orders, ...closed]);
  return guard.audit.takeUntold(guard.opts.accountKey ?? "", foundTickets(found));
}

/** Compares positions with the orders that opened them. */
async function compare(guard: TradeGuard, positions: readonly Position[], isNews: boolean): Promise<Reason[]> {
  const { audit, broker, limits, opts } = guard;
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
  const carried = positions.flatMap(({ ticket, volume }) => {
    const order = asked.get(ticket);
    // A part of the position may have closed since.
    const entries = deals.filter((deal) => deal.entry === "IN" && deal.position_id === ticket);
    return order ? { reply: { order: ticket, filled_volume: lotsOf(entries) || volume }, order } : [];
  });
  const outside = { audit, broker, limits, opts: isNews ? opts : { ...opts, onTrouble: undefined } };
  return noteFilled(outside, carried, guard);
}
