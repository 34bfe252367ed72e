import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { Thread, Unheard } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { steadyNow } from "../../steady-clock.ts";

/**
 * From when on a deal that is read back later is news: since the account was last known, as MT5 may tell only after the
 * client has begun what happened while this program was closed. At an account's first connection there is no such time,
 * and its old deals are no news.
 */
function lastKnown(key: string, { book }: Runtime): number {
  const at = Date.parse(book.get(key)?.last?.at ?? "");
  return steadyNow() - (at ? Math.max(0, Date.now() - at) : 0);
}

/**
 * What `wait_for_event` has still to tell a client of an account. It is kept from the client's first order or alert there,
 * or its first wait, whichever comes first. Without a thread, only what happens from now on.
 */
export function unheardOn({ key }: TradingAccount, thread: Thread | undefined, rt: Runtime): Unheard {
  const accounts = thread?.unheard ?? new Map<string, Unheard>();
  if (thread) thread.unheard = accounts;
  const begin = () => ({
    since: lastKnown(key, rt),
    mark: rt.events.lastId(),
    cancelled: rt.waitingOrders.cancelled(key).length,
    events: [],
    isFirst: thread !== undefined,
  });
  const unheard = accounts.get(key) ?? begin();
  accounts.set(key, unheard);
  return unheard;
}
