import { sanitize } from "../bridge/wire.ts";
import { lookOnce } from "../desks/find-order.ts";
import type { TradeGuard } from "./guard.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { ownMagics } from "./magic.ts";

/** The broker's day may be another one than ours. */
const HISTORY_DAYS = 2;

type Like = Parameters<TradeGuard["unsure"]["unseenLike"]>[0];

/**
 * Looks in the history for lost orders of the same symbol and side: by its stop, say, one may have closed again before the
 * line was back, so that no list of positions has ever shown it.
 */
export async function noteClosedSince(guard: TradeGuard, like: Like, serverTime: number): Promise<void> {
  const { audit, broker, opts, unsure } = guard;
  for (const order of unsure.unseenLike(like)) {
    const { symbol, side, comment = "", lostAt = guard.now(), leftAt = lostAt } = order;
    const { closed } = await lookOnce(broker, {
      ...{ symbol, side, comment: sanitize(comment), magics: () => ownMagics(guard), days: HISTORY_DAYS },
      since: serverTime - (guard.now() - leftAt) / 1000,
      others: unsure.knownTickets(),
    });
    await noteLostOrders(guard, closed);
    const found = audit.sentWith([order.token], opts.accountKey ?? "").get(order.token);
    unsure.looked(order, closed.at(0)?.position_id, found ?? undefined);
  }
}
