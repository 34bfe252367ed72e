/*
 * Works out which symbols to show, from the account's lists, the stored choice among them and the
 * user's own order of Market Watch. Answers from `list_watchlists` go into the session, and the
 * lists are read from its state rather than from the answer.
 */
import { useEffect, useMemo, useState } from "react";
import { MAX_WATCHLIST_SYMBOLS } from "../../shared/watchlists.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { shownWatchlist } from "../symbols/active-watchlist.ts";
import type { SymbolList } from "../symbols/use-symbols.ts";
import { inOwnOrder } from "./order.ts";
import { MARKET_WATCH_KEY, marketWatchOrder } from "./prefs.ts";
import { listNamed, WatchlistSession } from "./session.ts";

const LIST_POLL_MS = 10_000;

/** The account's lists, and the symbols of the one that is shown. */
export function useLists(acct: string, market: SymbolList) {
  const { data, loading, refresh } = useTool("list_watchlists", undefined, LIST_POLL_MS, useApp().connected);
  const [session] = useState(() => new WatchlistSession(acct, callTool, refresh));
  useEffect(() => windowApi.onWatchlistsChanged(refresh), [refresh]);
  useEffect(() => data && session.heard(data.watchlists), [session, data]);

  const state = session.state.use();
  const chosen = shownWatchlist(acct).use() ?? MARKET_WATCH_KEY;
  const own = marketWatchOrder(acct).use();
  const list = listNamed(state, chosen);
  // While the chosen list is loading, Market Watch is neither shown nor asked for.
  const awaited = chosen !== MARKET_WATCH_KEY && !list && !state.saved && (loading || data !== undefined);
  // Memoized so the array stays the same between renders and effects that depend on it don't run
  // again.
  const watched = useMemo(() => {
    const names = awaited ? [] : market.rows.map(({ base }) => base);
    // Ordered before the cut, so the user's order decides which symbols stay within the limit.
    return inOwnOrder(names, own).slice(0, MAX_WATCHLIST_SYMBOLS);
  }, [awaited, market.rows, own]);

  // An empty list stays empty; `watched` stands in just when no list is found.
  return { session, state, list, symbols: list?.symbols ?? watched, loading: awaited || market.loading };
}
