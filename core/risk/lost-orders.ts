import { setTimeout as sleep } from "node:timers/promises";
import { allClosed } from "../analysis/deals.ts";
import type { OpenRequest, PendingOrder, Position } from "../bridge/records.ts";
import { sanitize } from "../bridge/wire.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { LOST_MS } from "../broker/line.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import {
  brokerTimeAt,
  CLOCK_SLACK_SEC,
  type Entry,
  entriesOf,
  type FoundOrder,
  findOrder,
  isCopy,
  type Search,
  ticketOf,
  timeOf,
} from "../desks/find-order.ts";
import type { UnansweredOrder } from "../store/lost-orders.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import type { TradeGuard } from "./guard.ts";
import { ownMagics } from "./magic.ts";

/** The broker's clock tells whole seconds. */
const SAME_S = 1;

/**
 * The orders of an entry with several targets are held together by their tickets, and a lost answer takes one of these
 * along. So whoever has read what is at the broker has it looked through here: an entry that no answer told of is the lost
 * order that it is most like, and its ticket is written down for good. One that may belong to an order which is being sent
 * right now is left until that is answered. Answers whether there was none.
 */
export async function noteLostOrders(guard: TradeGuard, entries: readonly Entry[]): Promise<boolean> {
  const { audit, broker, opts, unsure } = guard;
  const account = opts.accountKey ?? "";
  if (!audit.lost.unanswered(account).some(({ isLost }) => isLost)) return true;
  const [magics, told, deals] = await Promise.all([
    ownMagics(guard),
    broker.getAccount(),
    entries.some((entry) => "position_id" in entry) ? broker.getHistory(HISTORY_DAYS) : [],
  ]);
  const now = Date.now();
  // Read anew: another look may have found some meanwhile.
  const unanswered = audit.lost.unanswered(account).sort((a, b) => b.leftAt.localeCompare(a.leftAt));
  const known = new Set(audit.knownTickets(account));
  const found: Entry[] = [];
  let isClear = true;
  // The latest first, as the orders alike: where fewer have come than were lost, their user has surely not read of these yet.
  for (const entry of [...entries, ...unsure.early].sort((a, b) => ticketOf(b) - ticketOf(a))) {
    const ticket = ticketOf(entry);
    if (known.has(ticket) || isCopy(entry, magics)) continue;
    const alike = unanswered.flatMap((order) => {
      const { symbol, leftAt, request } = order;
      const since = timeOf(entry) - brokerTimeAt(leftAt, told, now) - CLOCK_CHANGE_S;
      const isAlike =
        symbol === entry.symbol && sanitize(request.comment) === entry.comment && entry.type.startsWith(request.side);
      return isAlike && since > -CLOCK_CHANGE_S ? { order, off: Math.abs(since) } : [];
    });
    if (!alike.some(({ order }) => order.isLost)) continue;
    if (unsure.isOfOneOut(entry, ticket)) {
      isClear = false;
      continue;
    }
    // Its target may have been moved since, and a part of it closed.
    const exact = preferred(alike, ({ order }) => "tp" in entry && entry.tp === order.request.tp);
    const [first, ...others] = preferred(exact, ({ order }) => entry.volume === order.request.volume);
    const own = others.reduce((best, one) => (one.off < best.off - SAME_S ? one : best), first).order;
    unanswered.splice(unanswered.indexOf(own), 1);
    known.add(ticket);
    if (!own.isLost) {
      isClear = false;
      continue;
    }
    // A position of which only deals tell may also be listed late.
    unsure.found(own.token, ticket, allClosed(deals.filter(({ position_id }) => position_id === ticket)));
    if ("position_id" in entry) guard.unlisted.sent(ticket, own.request, entry.price);
    audit.lost.noteFound(account, own, ticket);
    found.push(entry);
  }
  for (const { symbol, comment } of found) await joinTarget(guard, symbol, comment);
  return isClear;
}

/** Those for which this holds, if there are any. */
function preferred<One>(all: readonly One[], is: (one: One) => boolean): readonly One[] {
  const some = all.filter(is);
  return some.length > 0 ? some : all;
}

/**
 * `findOrder` for those whose comment others have, too. What it finds may be an order that was sent meanwhile: its answer,
 * which may come later, tells.
 */
export async function findAmongOthers(guard: TradeGuard, search: Search): Promise<FoundOrder | undefined> {
  for (;;) {
    const found = await findOrder(guard.broker, search);
    const others = search.others?.() ?? [];
    const isOthers = (entry: Entry) =>
      others.includes(ticketOf(entry)) || guard.unsure.isOfOneOut(entry, ticketOf(entry));
    if (!found || !entriesOf(found).some(isOthers)) return found;
    await sleep(search.pauseMs ?? LOST_MS);
  }
}

/** Whether another order like this one was lost at about the same time and isn't found: the broker may have that one instead. */
export function mayBeAnother(
  { audit, opts }: TradeGuard,
  { token, at, symbol, request }: { token: string; at: string; symbol: string; request: OpenRequest },
): boolean {
  const isAlike = (other: UnansweredOrder) =>
    other.symbol === symbol && other.request.side === request.side && other.request.comment === request.comment;
  const isNear = ({ leftAt }: UnansweredOrder) =>
    Math.abs(Date.parse(leftAt) - Date.parse(at)) <= CLOCK_SLACK_SEC * 1000;
  return audit.lost
    .unanswered(opts.accountKey ?? "")
    .some((other) => other.token !== token && isAlike(other) && isNear(other) && !audit.lost.neverCame(other.token));
}

/** What is listed by now of an order whose answer is still on its way. */
export function listedOf<One extends Position | PendingOrder>(
  { audit, opts, unsure }: TradeGuard,
  token: string,
  listed: readonly One[],
): One | undefined {
  const alike = listed.filter((entry) => unsure.isOut(token, entry));
  const known = audit.askedWith(
    opts.accountKey ?? "",
    alike.map(({ ticket }) => ticket),
  );
  return alike.find(({ ticket }) => !known.has(ticket));
}
