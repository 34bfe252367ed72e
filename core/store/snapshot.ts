import { isDeepStrictEqual } from "node:util";
import { type Db, sql, tx } from "./db.ts";

/** A row with all its columns as stored. */
export type StoredRow = Record<string, string | number | null>;

/** The rows of one account; null means those without an account. */
export function tableRows(db: Db, table: string, account: string | null): StoredRow[] {
  return sql<StoredRow>(db, `SELECT * FROM ${table} WHERE account IS ?`).all(account);
}

/**
 * Puts an account's rows back as an earlier `tableRows` had them.
 *
 * With `after`, the rows as one piece of work left them (`rows` being those before it), only that work is undone: a
 * row that it didn't touch, or that anyone changed since, stays. Both lists may then hold just the rows that differ.
 */
export function restoreRows(
  db: Db,
  table: string,
  key: string,
  account: string | null,
  rows: StoredRow[],
  after?: StoredRow[],
): { put: StoredRow[]; gone: StoredRow[] } {
  const columns = (db.pragma(`table_info(${table})`) as { name: string }[]).map(({ name }) => name);
  const insert = `INSERT OR REPLACE INTO ${table} (${columns.join()}) VALUES (${columns.map(() => "?").join()})`;
  const put: StoredRow[] = [];
  const gone: StoredRow[] = [];
  tx(db, () => {
    const current = byKey(tableRows(db, table, account), key);
    const wanted = byKey(rows, key);
    const left = after && byKey(after, key);
    for (const id of new Set([...current.keys(), ...wanted.keys()])) {
      const now = current.get(id);
      const before = wanted.get(id);
      if (same(now, before) || (left && !same(now, left.get(id)))) continue;
      if (now) sql(db, `DELETE FROM ${table} WHERE ${key} = ? AND account IS ?`).run(now[key], account);
      if (before) {
        sql(db, insert).run(columns.map((column) => before[column] ?? null));
        put.push(before);
      } else if (now) gone.push(now);
    }
  });
  return { put, gone };
}

/** Names are unique whatever their letter case, so that a renamed list is still the same row. */
function byKey(rows: StoredRow[], key: string): Map<string, StoredRow> {
  return new Map(rows.map((row) => [String(row[key]).toLowerCase(), row]));
}

function same(a: StoredRow | undefined, b: StoredRow | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}

/**
 * A table that all accounts share, with the columns that somebody writes. What the program notes beside them, such as
 * the last run, is nobody's change.
 */
export class SharedRows {
  readonly #db: Db;
  readonly #table: string;
  readonly #columns: readonly string[];

  constructor(db: Db, table: string, columns: readonly string[]) {
    this.#db = db;
    this.#table = table;
    this.#columns = ["id", ...columns];
  }

  read(): StoredRow[] {
    return sql<StoredRow>(this.#db, `SELECT ${this.#columns.join()} FROM ${this.#table}`).all();
  }

  /**
   * Undoes the work that found these rows as `before` and left them as `after`, and answers how many went back. One that
   * anybody changed since stays.
   */
  undo(before: readonly StoredRow[], after: readonly StoredRow[]): number {
    const insert = `INSERT OR IGNORE INTO ${this.#table} (${this.#columns.join()}) VALUES (${this.#columns.map((name) => `@${name}`).join()})`;
    const find = (list: readonly StoredRow[], id: unknown) => list.find((row) => row.id === id);
    let changed = 0;
    tx(this.#db, () => {
      const now = this.read();
      for (const id of new Set([...before, ...after].map((row) => row.id))) {
        if (!isDeepStrictEqual(find(now, id), find(after, id))) continue;
        const { changes: gone } = sql(this.#db, `DELETE FROM ${this.#table} WHERE id = ?`).run(id);
        const old = find(before, id);
        // The user may have given its name to another one since.
        const put = old ? sql(this.#db, insert).run(old).changes : 0;
        changed += Math.max(gone, put);
      }
    });
    return changed;
  }
}
