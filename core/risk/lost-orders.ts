import type { PendingOrder, Position } from "../bridge/records.ts";
import { sanitize } from "../bridge/wire.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import { brokerTimeAt, type Entry, isCopy, ticketOf, timeOf } from "../desks/find-order.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import type { TradeGuard } from "./guard.ts";
import { ownMagics } from "./magic.ts";

/** The broker's clock tells whole seconds. */
const SAME_S = 1;

/**
 * The orders of an entry with several targets are held together by their tickets, and a lost answer takes one of these
 * along. So whoever has read what is at the broker has it looked through here: an entry that no answer told of is the lost
 * order that it is most like, and its ticket is written down for good.
 */
export async function noteLostOrders(guard: TradeGuard, entries: readonly Entry[]): Promise<void> {
  const { audit, broker, opts, unsure } = guard;
  const account = opts.accountKey ?? "";
  if (!audit.lost.unanswered(account).some(({ isLost }) => isLost)) return;
  const [magics, told] = await Promise.all([ownMagics(guard), broker.getAccount()]);
  const now = Date.now();
  // Read anew: another look may have found some meanwhile.
  const unanswered = audit.lost.unanswered(account).sort((a, b) => b.leftAt.localeCompare(a.leftAt));
  const known = new Set(audit.knownTickets(account));
  const found: Entry[] = [];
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
    // Its target may have been moved since.
    const exact = alike.filter(({ order }) => "tp" in entry && entry.tp === order.request.tp);
    const [first, ...others] = exact.length > 0 ? exact : alike;
    if (!first) continue;
    const own = others.reduce((best, one) => (one.off < best.off - SAME_S ? one : best), first).order;
    unanswered.splice(unanswered.indexOf(own), 1);
    known.add(ticket);
    if (!own.isLost) continue;
    unsure.found(own.token, ticket, "position_id" in entry);
    audit.lost.noteFound(account, own, ticket);
    found.push(entry);
  }
  for (const { symbol, comment } of found) await joinTarget(guard, symbol, comment);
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
