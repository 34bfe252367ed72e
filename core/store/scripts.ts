/*
 * Keeps the user's chart scripts in an SQLite table, together with the outcome of their last run.
 * Adding and updating both pass through checkScript before they write, and a change of code clears
 * the stored outcome. Snapshot and restore hand the table to the shared undo helpers, which
 * compare and put back what a person writes, not the outcome. The text for AI callers describes
 * the language that such a script is written in.
 */
import { refuse } from "../../shared/refusals/refusals.ts";
import { type Db, openDb, sql } from "./db.ts";
import { restoreRows, type StoredRow, tableRows, type UndoableTable } from "./snapshot.ts";

export const MAX_SCRIPTS = 50;
/**
 * Longer code is refused, whereas a name or a status beyond its limit is cut.
 */
const MAX_SCRIPT_CHARS = 20_000;
const MAX_NAME = 60;
const MAX_STATUS = 500;

interface ChartScript {
  id: number;
  name: string;
  code: string;
  /** "ok" or the error of the last run; null until the current code has run. */
  status: string | null;
  created_at: string;
  updated_at: string;
}

/** The script language as AI callers are told it. */
export const SCRIPT_API = `A chart script is plain JavaScript: no imports, no network, no files, no orders, and 1 second per run.
Data: arrays, oldest first, one item per candle: open, high, low, close, volume, time (unix seconds, broker server time); bars is the number of candles.
Inputs: input("Label", 20) answers the number; it shows in the indicator's settings.
Functions that answer arrays of the same length, null where data is short: sma(values, n), ema(values, n), rsi(values, n), atr(n), stdev(values, n), highest(values, n), lowest(values, n).
Outputs:
pane() draws in a pane of its own under the price (default: over the candles).
plot("Name", values, { color: 0, width: 2, style: "line" }) draws a line; color 0 to 4, style "line", "hist" or "dots".
level(value) draws a dashed level line in pane scripts.
bg(values) colours the background per candle: colour numbers 0 to 4 or null.
label(index, price, "text", { color: 0 }) puts a text at a candle and price.
box(index1, price1, index2, price2, { color: 0 }) draws a rectangle.
table([["cell", "cell"]]) shows a small table in the corner.
Example:
const n = input("Periode", 20);
const fast = ema(close, n);
const slow = ema(close, n * 2);
plot("Cepat", fast, { color: 0 });
plot("Lambat", slow, { color: 1 });
bg(fast.map((v, i) => (v === null || slow[i] === null ? null : v > slow[i] ? 3 : 1)));
table([["Tren", fast[bars - 1] > slow[bars - 1] ? "naik" : "turun"]]);`;

/**
 * Status is left out, so a run between two snapshots doesn't count as a change. A script that is
 * put back is inserted without one and so has null until it runs again.
 */
const TABLE: UndoableTable = {
  name: "chart_scripts",
  key: "id",
  shared: ["name", "code", "created_at", "updated_at"],
};

/** The user's own indicators, shared by all accounts. */
export class ScriptStore {
  readonly #db: Db;

  constructor(file: string) {
    this.#db = openDb(file);
    // With AUTOINCREMENT the id of a deleted script isn't given to a new one, so an undo can
    // insert the old row under its own id. Names needn't be unique here.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS chart_scripts (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      name TEXT NOT NULL,
      code TEXT NOT NULL,
      status TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    )`);
  }

  list(): ChartScript[] {
    return sql<ChartScript>(this.#db, "SELECT * FROM chart_scripts ORDER BY id").all();
  }

  get(id: number): ChartScript | undefined {
    return sql<ChartScript>(this.#db, "SELECT * FROM chart_scripts WHERE id = ?").get(id);
  }

  /**
   * Checks the text first, then the room: with 50 stored, the next one is refused. The row that
   * comes back is the stored one, with its new id and a null status.
   */
  add(name: string, code: string): ChartScript {
    const checked = checkScript(name, code);
    const { n } = sql<{ n: number }>(this.#db, "SELECT count(*) AS n FROM chart_scripts").get()!;
    if (n >= MAX_SCRIPTS) throw refuse("scripts_full", { most: MAX_SCRIPTS });
    return sql<ChartScript>(
      this.#db,
      "INSERT INTO chart_scripts (name, code, created_at, updated_at) VALUES (@name, @code, @at, @at) RETURNING *",
    ).get({ ...checked, at: new Date().toISOString() })!;
  }

  /**
   * A field that is left out keeps its stored value, and the merged pair is checked as a whole. An
   * unknown id is refused before anything is written.
   */
  update(id: number, change: { name?: string; code?: string }): ChartScript {
    const current = this.get(id);
    if (!current) throw refuse("script_gone", { number: id });
    const checked = checkScript(change.name ?? current.name, change.code ?? current.code);
    // The old outcome says nothing about new code. A mere rename keeps it, but even one added
    // space in the code resets it to null.
    const status = checked.code === current.code ? current.status : null;
    return sql<ChartScript>(
      this.#db,
      "UPDATE chart_scripts SET name = @name, code = @code, status = @status, updated_at = @at WHERE id = @id RETURNING *",
    ).get({ ...checked, status, id, at: new Date().toISOString() })!;
  }

  /**
   * Leaves updated_at alone, since a run is no edit. An id that is gone matches no row, and
   * nothing happens.
   */
  setStatus(id: number, status: string): void {
    sql(this.#db, "UPDATE chart_scripts SET status = ? WHERE id = ?").run(status.slice(0, MAX_STATUS), id);
  }

  remove(id: number): boolean {
    return sql(this.#db, "DELETE FROM chart_scripts WHERE id = ?").run(id).changes > 0;
  }

  snapshot(): StoredRow[] {
    return tableRows(this.#db, TABLE, null);
  }

  /**
   * The account plays no part, as the table is shared. A script put back or replaced counts once,
   * and so does one taken away; with `after`, scripts changed since that work stay as they are.
   */
  restore(rows: readonly StoredRow[], _account: unknown, after: readonly StoredRow[]): number {
    const { put, gone } = restoreRows(this.#db, TABLE, null, rows, after);
    return put.length + gone.length;
  }
}

function checkScript(name: string, code: string): { name: string; code: string } {
  // Trimmed before it is cut, so leading spaces don't use up the 60 characters.
  const trimmed = name.trim().slice(0, MAX_NAME);
  if (!trimmed) throw refuse("script_incomplete", { without: "a name" });
  if (!code.trim()) throw refuse("script_incomplete", { without: "its code" });
  if (code.length > MAX_SCRIPT_CHARS) throw refuse("script_too_long", { most: MAX_SCRIPT_CHARS });
  // The code goes back untrimmed: what is stored is exactly what was written, and update compares
  // it character by character.
  return { name: trimmed, code };
}
