/*
 * Adds a symbol to the watchlist that the panel shows for the current account. It reads the
 * account's lists, picks one and saves it whole with the symbol at its end; a refused call ends
 * the work and comes back as a note with `failed` set.
 */
import { z } from "zod";
import { t } from "../../shared/i18n/t.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { storedBy } from "../base/state/stored.ts";

/** The name of the list that the watchlist panel shows for an account. */
export const shownWatchlist = storedBy((account = "") => `zuv.wl.active:${account}`, z.string().optional(), undefined);

export type Watchlist = Pick<ToolAnswer<"list_watchlists">["watchlists"][number], "name" | "symbols">;

/** The list that the watchlist panel shows for this account, else the first one. */
function activeWatchlist(lists: readonly Watchlist[], shown: string | undefined): Watchlist {
  // A stored name that no list has any more falls through to the first list, and an account
  // without lists gets an empty one under a default name.
  return lists.find(({ name }) => name === shown) ?? lists[0] ?? { name: t("Watchlist saya"), symbols: [] };
}

export interface WatchlistNote {
  text: string;
  failed: boolean;
}

export async function addToActiveWatchlist(symbol: string, suffix: string): Promise<WatchlistNote> {
  // Read once, so that both calls and the stored name concern the same account even if another is
  // chosen meanwhile.
  const account = currentAccountKey();
  const answer = await callTool("list_watchlists", { account });
  if (!answer.ok) return { text: answer.error, failed: true };
  const shown = shownWatchlist(account).get();
  const { name, symbols } = activeWatchlist(answer.data.watchlists, shown);
  // Either spelling counts: with the suffix "m", XAUUSD is present if the list has XAUUSDm.
  if (symbols.includes(symbol) || symbols.includes(symbol + suffix)) {
    return { text: t("{symbol} sudah ada di {name}.", { symbol, name }), failed: false };
  }
  const saved = await callTool("save_watchlist", { account, name, symbols: [...symbols, symbol], was: symbols });
  if (!saved.ok) return { text: saved.error, failed: true };
  return { text: t("{symbol} ditambahkan ke {name}.", { symbol, name }), failed: false };
}
