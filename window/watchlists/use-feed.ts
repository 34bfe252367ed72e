/*
 * Ties one `WatchFeed` to the life of a component: effects tell it what to watch, and its quotes
 * and scan come back as state.
 */
import { useEffect, useState } from "react";
import { callTool } from "../base/data/call-tool.ts";
import { WatchFeed } from "./feed.ts";
import type { ScanTimeframe, WatchSource } from "./polling.ts";

const sourceOf = (account: string | undefined): WatchSource => ({
  quotes: (symbols, with_change) => callTool("get_quotes", { account, symbols, with_change }),
  scan: (symbol, timeframe) => callTool("scan_symbols", { account, symbols: [symbol], timeframe }),
  hidden: () => document.hidden,
});

/** For a component that is made anew for each account. */
export function useWatchFeed(acct: string, symbols: readonly string[], timeframe: ScanTimeframe, healthy: boolean) {
  // The initializer runs once per mount, so a later change of `acct` wouldn't reach the feed.
  const [feed] = useState(() => new WatchFeed(sourceOf(acct || undefined)));
  // Compared by identity: a new `symbols` array calls `watch` again.
  useEffect(() => feed.watch(healthy ? { symbols, timeframe } : undefined), [feed, symbols, timeframe, healthy]);
  useEffect(() => () => feed.watch(undefined), [feed]);
  return { quotes: feed.quotes.use(), scan: feed.scan.use(), retry: feed.retry };
}
