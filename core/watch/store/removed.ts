import { type Db, sql } from "../../store/db.ts";

/**
 * All that goes with a watch, and which of it comes back. Its tickets stay. So does a finding that may still become one, or that
 * tells when a waiting order is void. A round that was running has lost its session.
 */
const ROWS = [
  { table: "watches", goes: "id = ?", returns: "id = ?" },
  { table: "watch_rounds", goes: "watch_id = ?", returns: "watch_id = ? AND status != 'running'" },
  {
    table: "watch_findings",
    goes: `watch_id = ? AND status != 'sending' AND NOT EXISTS
      (SELECT 1 FROM watch_tickets WHERE finding_id = watch_findings.id AND outcome IS NULL)`,
    returns: "watch_id = ?",
  },
  { table: "watch_actions", goes: "watch_id = ?", returns: "watch_id = ?" },
];

/** Removed watches with their records. They can come back until the program ends: SQLite drops its temporary tables then. */
export class RemovedWatches {
  readonly #db: Db;

  constructor(db: Db) {
    this.#db = db;
    for (const { table } of ROWS)
      db.exec(`CREATE TEMP TABLE IF NOT EXISTS removed_${table} AS SELECT * FROM ${table} WHERE 0`);
  }

  take(id: number): void {
    for (const { table, goes } of ROWS) {
      sql(this.#db, `INSERT INTO removed_${table} SELECT * FROM ${table} WHERE ${goes}`).run(id);
      sql(this.#db, `DELETE FROM ${table} WHERE ${goes}`).run(id);
    }
  }

  bringBack(id: number): void {
    for (const { table, returns } of ROWS) {
      sql(this.#db, `INSERT INTO ${table} SELECT * FROM removed_${table} WHERE ${returns}`).run(id);
      sql(this.#db, `DELETE FROM removed_${table} WHERE ${returns}`).run(id);
    }
  }
}
