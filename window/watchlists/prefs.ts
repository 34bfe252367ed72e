import { z } from "zod";
import { listOf } from "../base/state/schemas.ts";
import { stored, storedBy } from "../base/state/stored.ts";
import { type WatchFilter, watchFilter } from "./filters.ts";
import { WATCH_SCAN_TIMEFRAMES } from "./polling.ts";

/** Stands for Market Watch wherever a list's name is stored; nobody can type it. */
export const MARKET_WATCH_KEY = "\0market-watch";

export const scanTimeframe = stored("zuv.wl.tf", z.enum(WATCH_SCAN_TIMEFRAMES), "H1", { form: "json" });

/** Both hold base names. */
export const marketWatchOrder = storedBy((acct: string) => `zuv.wl.mworder:${acct}`, listOf(z.string()));
export const favourites = storedBy((acct: string) => `zuv.wl.fav:${acct}`, listOf(z.string()));

type FiltersByList = Record<string, WatchFilter[]>;

// Read and changed by entries, since a list may be called "constructor" or "__proto__".
const filterList = listOf(watchFilter);
const filtersByList = z
  .unknown()
  .transform(
    (value): FiltersByList =>
      Object.fromEntries(Object.entries(value ?? {}).map(([list, filters]) => [list, filterList.parse(filters)])),
  );

export const storedFilters = storedBy((acct: string) => `zuv.wl.filters:${acct}`, filtersByList, {});

export const filtersOf = (all: FiltersByList, list: string): WatchFilter[] =>
  Object.hasOwn(all, list) ? all[list] : [];

export function setFilters(acct: string, list: string, filters: WatchFilter[]): void {
  storedFilters(acct).update((all) =>
    Object.fromEntries(Object.entries({ ...all, [list]: filters }).filter(([, kept]) => kept.length > 0)),
  );
}
