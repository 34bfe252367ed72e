import { chmodSync, mkdirSync, statSync } from "node:fs";
import { open as openFile } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import Database from "better-sqlite3";
import { DamagedFile } from "../damaged-file.ts";
import { beginRun, endRun, putForeignLogAside } from "./foreign-log.ts";

export type Db = Database.Database;

/** Answers the account that a store's call is about when none is named; undefined when there is none. */
export type AccountScope = () => string | undefined;

/**
 * An account as the stores' operations take it: undefined (or left out) means the scope's account, null explicitly
 * means none.
 */
export type AccountRef = string | null | undefined;

interface OpenDbEntry {
  handle: Db;
  refs: number;
  /** The stored version when the file is newer than this program. */
  version: number;
  newer: boolean;
}

export const SCHEMA_VERSION = 1;
const BUSY_MS = 5000;
const OWNER_WRITES = 0o200;

/** STEPS[n] brings a file from version n-1 to n. */
const STEPS: Record<number, (db: Db) => void> = {};

const entries = new Map<string, OpenDbEntry>();
const paths = new Map<Db, string>();
const depths = new WeakMap<Db, number>();
const statements = new WeakMap<Db, Map<string, Database.Statement>>();
let isDurable = false;

/** Every holder of a file shares its one connection; ":memory:" is private to its caller. */
export function openDb(path: string): Db {
  if (path === ":memory:") return new Database(path);
  const file = resolve(path);
  const open = entries.get(file);
  if (open) {
    open.refs += 1;
    return open.handle;
  }
  mkdirSync(dirname(file), { recursive: true });
  // SQLite would take it for a new one. What we have written is never empty: a full disk or a cut of power made it so.
  const { size, mode = OWNER_WRITES } = statSync(file, { throwIfNoEntry: false }) ?? {};
  if (size === 0) throw new DamagedFile(file, `file is empty: ${file}`);
  let handle: Db | undefined;
  try {
    // A backup from a disk that can only be read brings this along, and SQLite would open the file for reading alone.
    if (!(mode & OWNER_WRITES)) chmodSync(file, mode | OWNER_WRITES);
    putForeignLogAside(file);
    handle = new Database(file);
    handle.pragma(`busy_timeout = ${BUSY_MS}`);
    // What its user deletes is gone from the file as well.
    handle.pragma("secure_delete = ON");
    // A folder that can't hold a write-ahead log (a network share) keeps the mode that it can.
    for (const mode of ["journal_mode = WAL", "synchronous = NORMAL"]) {
      try {
        handle.pragma(mode);
      } catch {}
    }
    beginRun(handle, file);
    entries.set(file, { handle, refs: 1, ...bringUpToDate(handle, file) });
  } catch (error) {
    handle?.close();
    // SQLite's own words don't tell which file they are about.
    if (error instanceof Database.SqliteError) error.message += `: ${file}`;
    throw isDamage(error) ? new DamagedFile(file, error.message, error) : error;
  }
  paths.set(handle, file);
  return handle;
}

const isDamage = (error: unknown): error is Error =>
  error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code);

function isWhole(db: Db): boolean {
  try {
    return db.pragma("quick_check(1)", { simple: true }) === "ok";
  } catch (error) {
    return !isDamage(error);
  }
}

/** The file that a failure is about. SQLite doesn't name the one in which it met damage after it was opened. */
export function damagedFile(error: unknown): string | undefined {
  if (error instanceof DamagedFile) return error.file;
  return isDamage(error) ? [...entries].find(([, { handle }]) => !isWhole(handle))?.[0] : undefined;
}

function bringUpToDate(db: Db, file: string): Pick<OpenDbEntry, "version" | "newer"> {
  const stored = db.pragma("user_version", { simple: true }) as number;
  // Stores only ever add tables, columns and indexes, so that a later version's file can be used as it is.
  if (stored > SCHEMA_VERSION) return { version: stored, newer: true };
  let version = stored || 1;
  while (version < SCHEMA_VERSION) {
    const next = version + 1;
    const step = STEPS[next];
    if (!step) throw new Error(`no step to bring ${file} from version ${version} to ${next}`);
    tx(db, () => {
      step(db);
      db.pragma(`user_version = ${next}`);
    });
    version = next;
  }
  if (stored === 0) db.pragma(`user_version = ${version}`);
  return { version, newer: false };
}

export function closeDb(db: Db): void {
  const file = paths.get(db);
  const entry = file === undefined ? undefined : entries.get(file);
  if (entry && --entry.refs > 0) return;
  if (file !== undefined) entries.delete(file);
  paths.delete(db);
  db.close();
  if (file !== undefined) endRun(file);
}

export const openFiles = (): string[] => [...entries.keys()];

/** For the end of the process: brings what still stands in the logs beside the files into them, so that each is whole. */
export function closeAllDbs(): void {
  for (const [file, { handle }] of entries) {
    handle.close();
    endRun(file);
  }
  entries.clear();
}

/**
 * For a file that began anew while all around it stayed: alerts, experts and brokers still name rows of the old one by
 * their numbers, so no new row gets one of those.
 */
export function numberAnew(path: string): void {
  const { handle } = entries.get(resolve(path))!;
  const hours = Math.floor(Date.now() / 3_600_000);
  tx(handle, () => {
    sql(handle, "DELETE FROM sqlite_sequence WHERE seq < ?").run(hours);
    sql(
      handle,
      `INSERT INTO sqlite_sequence (name, seq) SELECT name, ? FROM sqlite_master
       WHERE sql LIKE '%AUTOINCREMENT%' AND name NOT IN (SELECT name FROM sqlite_sequence)`,
    ).run(hours);
  });
}

/** The last number that this table has given a row, also if that is deleted. */
export function lastNumber(path: string, table: string): number {
  const { handle } = entries.get(resolve(path))!;
  return sql<{ seq: number }>(handle, "SELECT seq FROM sqlite_sequence WHERE name = ?").get(table)?.seq ?? 0;
}

/** No new row of this table gets a number up to this one. */
export function numberFrom(path: string, table: string, last: number): void {
  if (last <= lastNumber(path, table)) return;
  const { handle } = entries.get(resolve(path))!;
  tx(handle, () => {
    sql(handle, "DELETE FROM sqlite_sequence WHERE name = ?").run(table);
    sql(handle, "INSERT INTO sqlite_sequence (name, seq) VALUES (?, ?)").run(table, last);
  });
}

export function dbInfo(path: string): { version: number; newer: boolean; journal: string } | undefined {
  const entry = entries.get(resolve(path));
  if (!entry) return undefined;
  const journal = entry.handle.pragma("journal_mode", { simple: true }) as string;
  return { version: entry.version, newer: entry.newer, journal };
}

/** The statement of this text, prepared once for the handle. Values always go in as its parameters. */
export function sql<Row = unknown>(db: Db, text: string): Database.Statement<unknown[], Row> {
  let prepared = statements.get(db);
  if (!prepared) {
    prepared = new Map();
    statements.set(db, prepared);
  }
  let statement = prepared.get(text);
  if (!statement) {
    const made = db.prepare(text);
    // The library's `get` stops at the first row and never hears that the write behind it failed, as on a full disk.
    if (made.reader && !made.readonly) made.get = (...values) => made.all(...values)[0];
    statement = made;
    prepared.set(text, statement);
  }
  return statement as Database.Statement<unknown[], Row>;
}

/** The conditions whose value is given, as one WHERE clause and its parameters; a null counts as given. */
export function whereGiven(...conditions: [text: string, value: unknown][]): { where: string; values: unknown[] } {
  const given = conditions.filter(([, value]) => value !== undefined);
  return {
    where: given.length > 0 ? `WHERE ${given.map(([text]) => text).join(" AND ")}` : "",
    values: given.map(([, value]) => value),
  };
}

/**
 * Runs `fn` in a transaction; inside another one, as a savepoint, so that its failure undoes only its own work.
 * `fn` never waits: two transactions of one handle can't interleave.
 */
export function tx<T>(db: Db, fn: () => T): T {
  const depth = depths.get(db) ?? 0;
  const save = `s${depth}`;
  const [begin, commit, undo] =
    depth === 0
      ? ["BEGIN IMMEDIATE", "COMMIT", "ROLLBACK"]
      : [`SAVEPOINT ${save}`, `RELEASE ${save}`, `ROLLBACK TO ${save}; RELEASE ${save}`];
  db.exec(begin);
  depths.set(db, depth + 1);
  try {
    const result = fn();
    db.exec(commit);
    return result;
  } catch (error) {
    try {
      db.exec(undo);
    } catch {
      // SQLite has already rolled back on its own after a full disk or an I/O error.
    }
    throw error;
  } finally {
    depths.set(db, depth);
  }
}

/** The changes of each connection that are known to be on the disk. */
const synced = new WeakMap<Db, number>();

/**
 * Brings to the disk what was written, without anybody waiting for it: a cut of power takes no more with it than the last
 * moment. Answers how many files had anything new.
 */
export async function syncWrites(): Promise<number> {
  const changed = [...entries].flatMap(([file, { handle }]) => {
    const { count = 0 } = sql<{ count: number }>(handle, "SELECT total_changes() AS count").get() ?? {};
    return count === synced.get(handle) ? [] : { log: `${file}-wal`, handle, count };
  });
  await Promise.all(
    changed.map(async ({ log, handle, count }) => {
      // SQLite takes no locks on this file, so closing another handle of it loses none. Without one, it syncs by itself.
      const open = await openFile(log, "r+").catch(() => undefined);
      try {
        await open?.datasync();
      } finally {
        await open?.close();
      }
      synced.set(handle, count);
    }),
  );
  return changed.length;
}

/**
 * What `write` stores is on disk before anybody acts on it. A cut of power may take with it what was written a
 * moment ago otherwise: the note of an order that has left, say, which would then be sent once more.
 */
export function durably<T>(write: () => T): T {
  if (isDurable) return write();
  const handles = [...entries.values()].map(({ handle }) => handle);
  for (const handle of handles) handle.pragma("synchronous = FULL");
  isDurable = true;
  try {
    return write();
  } finally {
    isDurable = false;
    for (const handle of handles) handle.pragma("synchronous = NORMAL");
  }
}

export function hasColumn(db: Db, table: string, column: string): boolean {
  return (db.pragma(`table_info(${table})`) as { name: string }[]).some(({ name }) => name === column);
}

/** Adds the columns that the table lacks; each with its definition. */
export function addColumns(db: Db, table: string, columns: Record<string, string>): void {
  for (const [name, definition] of Object.entries(columns)) {
    if (!hasColumn(db, table, name)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`);
  }
}

/** NULL in this column: written before accounts were told apart, or while none was known. */
export function addAccountColumn(db: Db, table: string): void {
  addColumns(db, table, { account: "TEXT" });
  db.exec(`CREATE INDEX IF NOT EXISTS ${table}_account ON ${table} (account)`);
}

/**
 * Gives the rows from before accounts were told apart to the first account that connects, once for each table.
 * `before` is a statement with one parameter, the account, that runs first.
 */
export function claimLegacyRows(db: Db, table: string, account: string, before?: string): number {
  db.exec("CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL)");
  const flag = `legacy_account:${table}`;
  if (sql(db, "SELECT 1 FROM meta WHERE key = ?").get(flag)) return 0;
  return tx(db, () => {
    if (before) sql(db, before).run(account);
    const rows = sql(db, `UPDATE ${table} SET account = ? WHERE account IS NULL`).run(account).changes;
    const value = JSON.stringify({ account, rows, at: new Date().toISOString() });
    sql(db, "INSERT INTO meta (key, value) VALUES (?, ?)").run(flag, value);
    return rows;
  });
}
