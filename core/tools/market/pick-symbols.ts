import { z } from "zod";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import type { Broker } from "../../broker/broker.ts";
import type { WatchlistStore } from "../../store/watchlists.ts";
import { symbolText } from "../symbol-text.ts";

/** The most symbols of one call, and how many of them are read at once. */
export const SCAN_MAX = 30;
export const SCAN_PARALLEL = 4;

export const CHANGE_NOTE = "bid against yesterday's close (previous D1 candle)";

export const selectionInput = {
  symbols: z.array(symbolText.min(1)).min(1).max(SCAN_MAX).optional(),
  watchlist: z.string().optional().describe("Name of a saved watchlist (list_watchlists) instead of symbols"),
};

interface SymbolSelection {
  /** As the caller wrote them, or as the list holds them. */
  names: string[];
  source: string;
  /** Market Watch symbols that found no room. */
  left_out: number;
}

/** The symbols that a call is about: those it names, those of a saved list, or else the terminal's Market Watch. */
export async function pickSymbols(
  broker: Broker,
  watchlists: WatchlistStore,
  { symbols, watchlist }: { symbols?: string[]; watchlist?: string },
): Promise<SymbolSelection> {
  if (symbols && watchlist) throw unfit("give symbols or a watchlist, not both");
  if (symbols) return { names: symbols, source: "symbols", left_out: 0 };
  if (watchlist) {
    const list = watchlists.get(watchlist);
    if (list) return { names: list.symbols, source: `watchlist ${list.name}`, left_out: 0 };
    const saved = watchlists.list().map(({ name }) => name);
    const advice = saved.length > 0 ? `saved: ${saved.join(", ")}` : "none are saved yet (save_watchlist)";
    throw refuse("watchlist_gone", { name: watchlist, advice });
  }
  const watched = (await broker.listSymbols(true)).map(({ symbol }) => symbol);
  return {
    names: watched.slice(0, SCAN_MAX),
    source: "market watch",
    left_out: Math.max(0, watched.length - SCAN_MAX),
  };
}
