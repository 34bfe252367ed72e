import { type Db } from "./db.ts";
/** A row with all its columns as stored. */
export type StoredRow = Record<string, string | number | null>;
/** The rows of one account; null means those without an account. */
export declare function tableRows(db: Db, table: string, account: string | null): StoredRow[];
/**
 * Puts an account's rows back as an earlier `tableRows` had them.
 *
 * With `after`, the rows as one piece of work left them (`rows` being those before it), only that work is undone: a
 * row that it didn't touch, or that anyone changed since, stays. Both lists may then hold just the rows that differ.
 */
export declare function restoreRows(
  db: Db,
  table: string,
  key: string,
  account: string | null,
  rows: StoredRow[],
  after?: StoredRow[],
): {
  put: StoredRow[];
  gone: StoredRow[];
};
