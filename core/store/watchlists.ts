/*
 * Stores named symbol lists in an SQLite table, keyed by account and name. The scope function is
 * asked for the current account anew at each call: without one, reading gives nothing, while
 * saving, renaming and removing refuse. Those three look up the existing row by its folded name,
 * then write with the spelling found there, because the table's key tells letter cases apart.
 * Listeners are called after the write, so one that reads the lists back sees the new state.
 */
import { z } from "zod";
import { refuse } from "../../shared/refusals/refusals.ts";
import { MAX_WATCHLIST_NAME, MAX_WATCHLIST_SYMBOLS, MAX_WATCHLISTS } from "../../shared/watchlists.ts";
import { type AccountRef, type AccountScope, closeDb, type Db, openDb, sql } from "./db.ts";
import { readJson } from "./json.ts";
import { restoreRows, type StoredRow, tableRows } from "./snapshot.ts";

const TABLE = { name: "watchlists", key: "name" };

interface Watchlist {
  name: string;
  symbols: string[];
  updated_at: string;
}

const symbolList = z.array(z.string());

/** Named lists of symbols. Each belongs to an account: without one there is nothing to read or write. */
export class WatchlistStore {
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #listeners = new Set<(account: string) => void>();

  constructor(file: string, scope: AccountScope, listener?: (account: string) => void) {
    this.#db = openDb(file);
    this.#scope = scope;
    // This listener stays for the store's whole life, since the function that would stop it isn't
    // kept.
    if (listener) this.watch(listener);
    this.#db.exec(`CREATE TABLE IF NOT EXISTS watchlists (
      account TEXT NOT NULL,
      name TEXT NOT NULL,
      symbols TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (account, name)
    )`);
  }

  /** The listener hears of each change at once, within the work that made it. Answers how to stop. */
  watch(listener: (account: string) => void): () => void {
    // A set holds the same function once, so after a double registration a single stop ends both.
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  /**
   * Sorted here by folded name, so "beta" comes after "Alpha" and before "Gamma", whatever the
   * letter case.
   */
  list(): Watchlist[] {
    const account = this.#scope();
    if (!account) return [];
    return sql<{ name: string; symbols: string; updated_at: string }>(
      this.#db,
      "SELECT name, symbols, updated_at FROM watchlists WHERE account = ?",
    )
      .all(account)
      .map((row) => ({ ...row, symbols: readJson(symbolList, row.symbols, []) }))
      .sort((a, b) => (fold(a.name) < fold(b.name) ? -1 : 1));
  }

  /**
   * Goes through the current account's lists, so " gold " finds "Gold", and without an account the
   * answer is undefined.
   */
  get(name: string): Watchlist | undefined {
    return this.list().find((list) => fold(list.name) === fold(name));
  }

  /** Creates the list, or replaces the symbols of the one that has this name in any letter case. */
  save(name: string, symbols: readonly string[]): Watchlist {
    const account = this.#account();
    const wanted = checkName(name);
    // Trimming comes before the set, so [" EURUSD", "EURUSD", ""] becomes ["EURUSD"]. The first
    // occurrence sets the order, and letter case still distinguishes symbols. Both limits below
    // count what is left.
    const kept = [...new Set(symbols.map((symbol) => symbol.trim()).filter(Boolean))];
    if (kept.length === 0) throw refuse("watchlist_empty");
    if (kept.length > MAX_WATCHLIST_SYMBOLS) throw refuse("watchlist_full", { most: MAX_WATCHLIST_SYMBOLS });
    const existing = this.get(wanted);
    // Replacing a list adds no row, so it still works when the account has reached its maximum.
    if (!existing && this.list().length >= MAX_WATCHLISTS) throw refuse("watchlists_full", { most: MAX_WATCHLISTS });
    // The stored spelling wins: saving "majors" over "Majors" keeps "Majors". With the new
    // spelling the conflict clause wouldn't match, and a second row would appear.
    const saved = { name: existing?.name ?? wanted, symbols: kept, updated_at: new Date().toISOString() };
    sql(
      this.#db,
      `INSERT INTO watchlists (account, name, symbols, updated_at) VALUES (@account, @name, @symbols, @updated_at)
       ON CONFLICT (account, name) DO UPDATE SET symbols = excluded.symbols, updated_at = excluded.updated_at`,
    ).run({ ...saved, account, symbols: JSON.stringify(kept) });
    this.#notify(account);
    return saved;
  }

  rename(name: string, newName: string): Watchlist {
    const account = this.#account();
    const current = this.get(name);
    if (!current) throw refuse("watchlist_gone", { name });
    const wanted = checkName(newName);
    const other = this.get(wanted);
    // Finding the list itself is no clash, so "gold" can be renamed to "Gold".
    if (other && other.name !== current.name) throw refuse("watchlist_exists", { name: other.name });
    const renamed = { ...current, name: wanted, updated_at: new Date().toISOString() };
    sql(this.#db, "UPDATE watchlists SET name = ?, updated_at = ? WHERE account = ? AND name = ?").run(
      renamed.name,
      renamed.updated_at,
      account,
      current.name,
    );
    this.#notify(account);
    return renamed;
  }

  remove(name: string): boolean {
    const account = this.#account();
    const current = this.get(name);
    // Nothing was deleted, so listeners hear nothing.
    if (!current) return false;
    sql(this.#db, "DELETE FROM watchlists WHERE account = ? AND name = ?").run(account, current.name);
    this.#notify(account);
    return true;
  }

  /**
   * The default applies when no account is passed; a caller may name another than the current one.
   */
  snapshot(account: AccountRef = this.#scope()): StoredRow[] {
    return account ? tableRows(this.#db, TABLE, account) : [];
  }

  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account: AccountRef = this.#scope(), after?: StoredRow[]): number {
    if (!account) return 0;
    const { put, gone } = restoreRows(this.#db, TABLE, account, rows, after);
    this.#notify(account);
    return put.length + gone.length;
  }

  close(): void {
    closeDb(this.#db);
  }

  #account(): string {
    const account = this.#scope();
    if (!account) throw refuse("no_account", { what: "a watchlist" });
    return account;
  }

  #notify(account: string): void {
    for (const listener of this.#listeners) {
      try {
        listener(account);
      } catch {
        // The change is stored; a listener can't take it back.
      }
    }
  }
}

/**
 * For comparing and sorting; the names that are stored keep their letter case.
 */
const fold = (name: string): string => name.trim().toLowerCase();

function checkName(name: string): string {
  // Spaces around the name don't count towards its length, and a name of exactly the maximum
  // passes.
  const trimmed = name.trim();
  if (!trimmed || trimmed.length > MAX_WATCHLIST_NAME)
    throw refuse("name_length", { what: "watchlist", most: MAX_WATCHLIST_NAME });
  return trimmed;
}
