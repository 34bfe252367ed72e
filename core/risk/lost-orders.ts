import { sanitize } from "../bridge/wire.ts";
import { CLOCK_CHANGE_S } from "../broker/server-time.ts";
import { brokerTimeAt, type Entry, isCopy, ticketOf, timeOf } from "../desks/find-order.ts";
import { joinTarget } from "./bundles/grid-target.ts";
import type { TradeGuard } from "./guard.ts";
import { ownMagics } from "./magic.ts";

/**
 * The orders of an entry with several targets are held together by their tickets, and a lost answer takes one of these
 * along. So whoever has read what is at the broker has it looked through here: an entry that no answer told of is the lost
 * order that it is most like, and its ticket is written down for good.
 */
export async function noteLostOrders(guard: TradeGuard, entries: readonly Entry[]): Promise<void> {
  const { audit, broker, opts, unsure } = guard;
  const account = opts.accountKey ?? "";
  if (!audit.unansweredOrders(account).some(({ isLost }) => isLost)) return;
  const [magics, told] = await Promise.all([ownMagics(guard), broker.getAccount()]);
  const now = Date.now();
  // Read anew: another look may have found some meanwhile.
  const unanswered = new Set(audit.unansweredOrders(account));
  const known = new Set(audit.knownTickets(account));
  const found: Entry[] = [];
  for (const entry of [...entries, ...unsure.early]) {
    const ticket = ticketOf(entry);
    if (known.has(ticket) || isCopy(entry, magics)) continue;
    const alike = [...unanswered].flatMap((order) => {
      const { symbol, leftAt, request } = order;
      const since = timeOf(entry) - brokerTimeAt(leftAt, told, now) - CLOCK_CHANGE_S;
      const isAlike =
        symbol === entry.symbol && sanitize(request.comment) === entry.comment && entry.type.startsWith(request.side);
      const hasItsTarget = "tp" in entry && entry.tp === request.tp;
      return isAlike && since > -CLOCK_CHANGE_S ? { order, since, hasItsTarget } : [];
    });
    // Its target may have been moved since.
    const [own] = alike.sort(
      (a, b) => Number(b.hasItsTarget) - Number(a.hasItsTarget) || Math.abs(a.since) - Math.abs(b.since),
    );
    if (!own) continue;
    unanswered.delete(own.order);
    known.add(ticket);
    if (!own.order.isLost) continue;
    audit.foundOrder(account, own.order, ticket);
    found.push(entry);
  }
  for (const { symbol, comment } of found) await joinTarget(guard, symbol, comment);
}
