import { type AccountRef, type AccountScope } from "./db.ts";
import { type StoredRow } from "./snapshot.ts";
export declare const MAX_WATCHLISTS = 20;
export declare const MAX_WATCHLIST_SYMBOLS = 30;
export interface Watchlist {
  name: string;
  symbols: string[];
  updated_at: string;
}
/** Named lists of symbols. Each belongs to an account: without one there is nothing to read or write. */
export declare class WatchlistStore {
  #private;
  constructor(file: string, scope: AccountScope, listener?: (account: string) => void);
  list(): Watchlist[];
  get(name: string): Watchlist | undefined;
  /** Creates the list, or replaces the symbols of the one that has this name in any letter case. */
  save(name: string, symbols: string[]): Watchlist;
  rename(name: string, newName: string): Watchlist;
  remove(name: string): boolean;
  snapshot(account?: AccountRef): StoredRow[];
  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account?: AccountRef, after?: StoredRow[]): number;
  close(): void;
}
