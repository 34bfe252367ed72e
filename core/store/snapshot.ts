import { type Db, sql, tx } from "./db.ts";

/** A row as stored. */
export type StoredRow = Record<string, string | number | null>;

/** A table whose rows can be put back as they were. */
export interface UndoableTable {
  name: string;
  key: string;
  /**
   * Of a table that all accounts share: the columns that somebody writes. What the program notes beside them, such as the
   * last run, is nobody's change. Any other table has its rows by account, and all columns count.
   */
  shared?: readonly string[];
}

const columnsOf = ({ key, shared }: UndoableTable) => shared && [key, ...shared];

/** The rows of one account, where the table has them by account; null means those without one. */
export function tableRows(db: Db, table: UndoableTable, account: string | null): StoredRow[] {
  const columns = columnsOf(table);
  return columns
    ? sql<StoredRow>(db, `SELECT ${columns.join()} FROM ${table.name}`).all()
    : sql<StoredRow>(db, `SELECT * FROM ${table.name} WHERE account IS ?`).all(account);
}

/**
 * Puts the rows back as an earlier `tableRows` had them.
 *
 * With `after`, the rows as one piece of work left them (`rows` being those before it), only that work is undone: a
 * row that it didn't touch, or that anyone changed since, stays. Both lists may then hold just the rows that differ.
 */
export function restoreRows(
  db: Db,
  table: UndoableTable,
  account: string | null,
  rows: readonly StoredRow[],
  after?: readonly StoredRow[],
): { put: StoredRow[]; gone: StoredRow[] } {
  const { name, key, shared } = table;
  const columns = columnsOf(table) ?? (db.pragma(`table_info(${name})`) as { name: string }[]).map((one) => one.name);
  // The user may have given its name to another one since.
  const insert = `INSERT OR IGNORE INTO ${name} (${columns.join()}) VALUES (${columns.map(() => "?").join()})`;
  const remove = sql(db, `DELETE FROM ${name} WHERE ${key} = ?${shared ? "" : " AND account IS ?"}`);
  const put: StoredRow[] = [];
  const gone: StoredRow[] = [];
  tx(db, () => {
    const current = byKey(tableRows(db, table, account), key);
    const wanted = byKey(rows, key);
    const left = after && byKey(after, key);
    const changed = [...new Set([...current.keys(), ...wanted.keys()])]
      .map((id) => ({ now: current.get(id), before: wanted.get(id), left: left?.get(id) }))
      .filter((row) => !same(row.now, row.before) && (!left || same(row.now, row.left)));
    // All of them go first: two may have taken each other's name.
    for (const { now } of changed) if (now) remove.run(...(shared ? [now[key]] : [now[key], account]));
    for (const { now, before } of changed) {
      if (before && sql(db, insert).run(columns.map((column) => before[column] ?? null)).changes > 0) put.push(before);
      else if (now) gone.push(now);
    }
  });
  return { put, gone };
}

/** Names are unique whatever their letter case, so that a renamed list is still the same row. */
function byKey(rows: readonly StoredRow[], key: string): Map<string, StoredRow> {
  return new Map(rows.map((row) => [String(row[key]).toLowerCase(), row]));
}

function same(a: StoredRow | undefined, b: StoredRow | undefined): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
