import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { Thread, Unheard } from "../../call/call.ts";
import { steadyNow } from "../../steady-clock.ts";
import type { EventStore } from "../../store/events.ts";

/**
 * What `wait_for_event` has still to tell a client of an account. It is kept from the client's first order or alert there,
 * or its first wait, whichever comes first. Without a thread, only what happens from now on.
 */
export function unheardOn({ key }: TradingAccount, thread: Thread | undefined, events: EventStore): Unheard {
  const accounts = thread?.unheard ?? new Map<string, Unheard>();
  if (thread) thread.unheard = accounts;
  const begin = () => ({ since: steadyNow(), mark: events.lastId(), events: [], isFirst: thread !== undefined });
  const unheard = accounts.get(key) ?? begin();
  accounts.set(key, unheard);
  return unheard;
}
