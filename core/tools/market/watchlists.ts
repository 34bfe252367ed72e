/*
 * Keeps named symbol lists per account, and lets several callers change the same list without one
 * wiping out what another did. Listing, saving and renaming note what the caller has now seen of a
 * list; a later save is merged against that note with whatever the list holds by then. Deleting
 * drops the note, as does a save that finds its list gone. So the notes must follow each change,
 * or the next save would be compared with a stale list.
 */
import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { MAX_WATCHLIST_NAME, MAX_WATCHLIST_SYMBOLS } from "../../../shared/watchlists.ts";
import type { Runtime } from "../../runtime.ts";
import { FROM_WINDOW } from "../listing.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool, type Subject } from "../tool.ts";
import { forgetList, noteRead, whatBecomes } from "./watchlist-change.ts";

const listName = z.string().min(1).max(MAX_WATCHLIST_NAME);

/**
 * Spread into the tools that save, rename and delete, so that they share one permission, one undo
 * and one rule for being called unasked. The as const keeps the values as literal types instead of
 * plain strings.
 */
const writesLists = {
  does: "writes",
  accounts: "one",
  permission: "watchlist",
  undo: "watchlists",
  unasked: "never",
} as const;

const OVERTAKEN =
  "Others have changed this list since you read it. That was kept beside your change, so it now holds these symbols. If the user wants others, save it again.";

/** A list with what it holds, and what it would hold then. */
function aboutList(rt: Runtime, name: string, then?: readonly string[]): Subject | undefined {
  const list = rt.watchlists.get(name);
  // An existing list with a change reads like "gold: XAUUSD → XAUUSD, EURUSD". A new list has just
  // the part after the arrow, and a deletion just the part before it. With neither there is
  // nothing to tell, and the result is undefined.
  const symbols = [list?.symbols, then].flatMap((held) => (held ? [held.join(", ")] : []));
  return symbols.length > 0 ? { prompt: `${list?.name ?? name}: ${symbols.join(" → ")}` } : undefined;
}

export const watchlistTools = [
  defineTool({
    name: "list_watchlists",
    title: "List watchlists",
    description:
      "The saved watchlists of this account: named lists of symbols for scan_symbols and run_screener. Kept per account, because symbol names differ between accounts.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    run(_input, rt) {
      const watchlists = rt.watchlists.list();
      // What is noted here becomes the base of a later save that brings no was of its own.
      for (const list of watchlists) noteRead(rt, list);
      return { count: watchlists.length, watchlists };
    },
  }),

  defineTool({
    name: "save_watchlist",
    title: "Save a watchlist",
    description:
      "Create a watchlist or replace the symbols of an existing one (same name, letter case ignored). Up to 30 symbols per list and 20 lists per account. Symbols are checked against the broker and saved under this account's own names (XAUUSD becomes XAUUSDc on a cent account). It only saves a list: no alert and no order.",
    ...writesLists,
    repeatable: true,
    input: {
      name: listName,
      symbols: z.array(symbolText.min(1)).min(1).max(MAX_WATCHLIST_SYMBOLS),
      /** What the window showed of the list before this change; nothing of a new one. */
      was: z.array(symbolText).optional().meta(FROM_WINDOW),
    },
    // Works out the same merge as run, but at the time of asking. The list may change before run,
    // which therefore merges afresh.
    about: async (change, rt) => aboutList(rt, change.name, (await whatBecomes(rt, change)).result()),
    async run(change, rt) {
      const { name } = change;
      const [{ given, was, result }, all] = await Promise.all([
        whatBecomes(rt, change),
        rt.account().broker.listSymbols(false),
      ]);
      const offered = new Set(all.map(({ symbol }) => symbol));
      const unknown = given.filter((symbol) => symbol && !offered.has(symbol));
      if (unknown.length > 0) {
        throw refuse("not_offered", { symbols: unknown.join(", "), advice: "Check the names with list_symbols." });
      }
      // A base with symbols but no stored list means that the list went away after it was read.
      // Dropping the note before refusing lets a repeated save without its own was start from an
      // empty base, and so create the list again.
      if (was.length > 0 && !rt.watchlists.get(name)) {
        forgetList(rt, name);
        const advice = "it was deleted or renamed since you read it. Save it again only if the user wants it back";
        throw refuse("watchlist_gone", { name, advice });
      }
      // Must come after the awaits, since it reads the list as it is now; up to the save nothing
      // is awaited, so no other change slips in between. Read as A, B, saved as A, C, and
      // meanwhile turned into A, B, D, the list becomes A, D, C: B was taken out here, D was added
      // by others.
      const symbols = result();
      // Compared as joined text, so another order counts as a difference too.
      const note = String(symbols) !== String(given) && OVERTAKEN;
      // Has to be read before the save below replaces the stored symbols.
      const removed = rt.watchlists.get(name)?.symbols.filter((symbol) => !symbols.includes(symbol)) ?? [];
      return {
        ...noteRead(rt, rt.watchlists.save(name, symbols)),
        ...(removed.length > 0 && { removed }),
        ...(note && { note }),
      };
    },
  }),

  defineTool({
    name: "rename_watchlist",
    title: "Rename a watchlist",
    description: "Give a saved watchlist another name; its symbols and their order stay.",
    ...writesLists,
    input: { name: z.string().min(1), new_name: listName },
    about: ({ name, new_name }, rt) => ({ prompt: `${rt.watchlists.get(name)?.name ?? name} → ${new_name}` }),
    run: ({ name, new_name }, rt) => noteRead(rt, rt.watchlists.rename(name, new_name)),
  }),

  defineTool({
    name: "delete_watchlist",
    title: "Delete a watchlist",
    description: "Delete one saved watchlist by its name.",
    ...writesLists,
    grave: true,
    repeatable: true,
    input: { name: listName },
    // No list tells who made it.
    needs: ({ name }, rt) => (rt.watchlists.get(name) ? ["watchlist", "made"] : ["watchlist"]),
    about: ({ name }, rt) => aboutList(rt, name),
    run({ name }, rt) {
      const removed = rt.watchlists.remove(name);
      // Without this, a later save under the same name could be refused as a list that is gone,
      // instead of making a new one.
      forgetList(rt, name);
      return { removed, ...(removed && { which: name }) };
    },
  }),
];
