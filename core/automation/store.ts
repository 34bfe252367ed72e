import { iso } from "../iso.ts";
import { addColumns, closeDb, type Db, durably, openDb, sql, whereGiven } from "../store/db.ts";
import type { AutomationData, AutomationKind, AutomationOf, AutomationRow } from "./records.ts";

/**
 * What is set to happen by itself. Whoever must act alone on a row claims its change of status first, and acts only
 * when the claim succeeds: an order that is being sent can't be cancelled, a cancelled one is never sent.
 */
export class AutomationStore {
  readonly #db: Db;

  constructor(file: string) {
    this.#db = openDb(file);
    this.#db.exec(`
      CREATE TABLE IF NOT EXISTS automations (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        kind TEXT NOT NULL,
        account TEXT,
        status TEXT NOT NULL,
        data TEXT NOT NULL,
        created_by TEXT NOT NULL,
        created_at TEXT NOT NULL,
        due_at TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS automations_kind_status ON automations (kind, status);
    `);
    addColumns(this.#db, "automations", { client: "TEXT" });
  }

  /** `due` in unix milliseconds. On disk at once: the expert keeps no order that isn't known here. */
  add<K extends AutomationKind>(
    kind: K,
    account: string | null | undefined,
    data: AutomationData[K],
    createdBy: string,
    due: number,
    client?: string,
  ): AutomationOf<K> {
    const text = `INSERT INTO automations (kind, account, status, data, created_by, client, created_at, due_at)
       VALUES (?, ?, 'pending', ?, ?, ?, ?, ?) RETURNING *`;
    const maker = [createdBy, client ?? null];
    const values = [kind, account ?? null, JSON.stringify(data), ...maker, iso(Date.now()), iso(due)];
    return read(durably(() => sql<StoredAutomation>(this.#db, text).get(...values))!) as AutomationOf<K>;
  }

  get(id: number): AutomationRow | undefined {
    const row = sql<StoredAutomation>(this.#db, "SELECT * FROM automations WHERE id = ?").get(id);
    return row && read(row);
  }

  /** Newest first. Without `account` it lists the rows of every account; with null, those that belong to none. */
  list<K extends AutomationKind>(
    kind: K,
    options: { status?: string; account?: string | null; limit?: number } = {},
  ): AutomationOf<K>[] {
    const { where, values } = whereGiven(
      ["kind = ?", kind],
      ["status = ?", options.status],
      ["account IS ?", options.account],
    );
    return sql<StoredAutomation>(this.#db, `SELECT * FROM automations ${where} ORDER BY id DESC LIMIT ?`)
      .all(...values, Math.max(1, options.limit ?? 200))
      .map((row) => read(row) as AutomationOf<K>);
  }

  /** Changes a row of any status: after a claim, or where nobody else can act. `data` is replaced whole. */
  patch(id: number, { status, data, due }: { status?: string; data?: AutomationData[AutomationKind]; due?: number }) {
    const write = () =>
      sql(
        this.#db,
        `UPDATE automations SET status = coalesce(?, status), data = coalesce(?, data), due_at = coalesce(?, due_at)
         WHERE id = ?`,
      ).run(status ?? null, data ? JSON.stringify(data) : null, due === undefined ? null : iso(due), id);
    // The expert forgets an order once its end is written here: one that is lost again would wait anew.
    if (status) durably(write);
    else write();
  }

  /** From now on the row runs with this maker's rights. */
  setMaker(id: number, createdBy: string, client?: string): void {
    sql(this.#db, "UPDATE automations SET created_by = ?, client = ? WHERE id = ?").run(createdBy, client ?? null, id);
  }

  /** Moves the row only while it is still in `from`; false when another was first. */
  claim(id: number, from: string, to: string): boolean {
    const text = "UPDATE automations SET status = ? WHERE id = ? AND status = ?";
    return durably(() => sql(this.#db, text).run(to, id, from)).changes === 1;
  }

  /** Ends a row that still waits; false when it had ended before. */
  cancel(id: number): boolean {
    const text = `UPDATE automations SET status = 'cancelled', data = json_set(data, '$.ended_at', ?)
       WHERE id = ? AND status IN ('pending', 'paused')`;
    return durably(() => sql(this.#db, text).run(iso(Date.now()), id)).changes === 1;
  }

  remove(id: number): void {
    sql(this.#db, "DELETE FROM automations WHERE id = ?").run(id);
  }

  close(): void {
    closeDb(this.#db);
  }
}

type StoredAutomation = Omit<AutomationOf<AutomationKind>, "data" | "client"> & { data: string; client: string | null };

const read = ({ client, ...row }: StoredAutomation) =>
  ({ ...row, ...(client && { client }), data: JSON.parse(row.data) }) as AutomationRow;
