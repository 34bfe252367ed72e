import { clientName, sourceOf, theCall } from "../call/call.ts";
import { iso } from "../iso.ts";
import { addColumns, closeDb, type Db, durably, openDb, sql, tx, whereGiven } from "../store/db.ts";
import type { AutomationData, AutomationKind, AutomationOf, AutomationRow } from "./records.ts";

interface Change {
  status?: string;
  /** Replaced whole. */
  data?: AutomationData[AutomationKind];
}

/** Noted with whatever is cancelled. */
export const cancelledBy = () => ({
  ended_by: theCall().by.kind === "owner" ? "user" : sourceOf(),
  ended_client: clientName(),
});

/**
 * What is set to happen by itself. Whoever must act alone on a row claims its change of status first, and acts only
 * when the claim succeeds: an order that is being sent can't be cancelled, a cancelled one is never sent.
 */
export class AutomationStore {
  readonly #db: Db;
  /** The rows of which the disk doesn't have the latest yet, as they are now. */
  readonly #unwritten = new Map<number, AutomationRow>();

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
    addColumns(this.#db, "automations", { client: "TEXT", made_by: "TEXT" });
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

  /** Makes the row with this id what it is here, also where that is gone. On disk at once, as by `add`. */
  put(row: AutomationRow): void {
    this.catchUp();
    const text = `INSERT OR REPLACE INTO automations
         (id, kind, account, status, data, created_by, client, made_by, created_at, due_at)
       VALUES ($id, $kind, $account, $status, $data, $created_by, $client, $made_by, $created_at, $due_at)`;
    const { client = null, made_by = null } = row;
    durably(() => sql(this.#db, text).run({ ...row, client, made_by, data: JSON.stringify(row.data) }));
  }

  get(id: number): AutomationRow | undefined {
    const known = this.#unwritten.get(id);
    if (known) return known;
    const row = sql<StoredAutomation>(this.#db, "SELECT * FROM automations WHERE id = ?").get(id);
    return row && read(row);
  }

  /** Newest first. Without `account` it lists the rows of every account; with null, those that belong to none. */
  list<K extends AutomationKind>(
    kind: K,
    options: { status?: string; account?: string | null; limit?: number } = {},
  ): AutomationOf<K>[] {
    const { status, account } = options;
    const limit = Math.max(1, options.limit ?? 200);
    const { where, values } = whereGiven(["kind = ?", kind], ["status = ?", status], ["account IS ?", account]);
    const rows = sql<StoredAutomation>(this.#db, `SELECT * FROM automations ${where} ORDER BY id DESC LIMIT ?`)
      .all(...values, limit)
      .map(read);
    const isAsked = (row: AutomationRow) =>
      row.kind === kind && [undefined, row.status].includes(status) && [undefined, row.account].includes(account);
    const latest = [...this.#unwritten.values()].filter(isAsked);
    return [...latest, ...rows.filter(({ id }) => !this.#unwritten.has(id))]
      .sort((a, b) => b.id - a.id)
      .slice(0, limit) as AutomationOf<K>[];
  }

  /**
   * Changes a row by what has happened, with `from` only while it is still in that status, and answers whether it was. That is
   * so whether or not it can be written: while the disk is full it is known here, and `catchUp` writes it.
   */
  note(id: number, change: Change, from?: string): boolean {
    const row = this.get(id);
    if (!row || (from !== undefined && row.status !== from)) return false;
    try {
      this.patch(id, change);
    } catch {
      // Whoever catches up hears why.
      const { status = row.status, data = row.data } = change;
      this.#unwritten.set(id, { ...row, status, data } as AutomationRow);
    }
    return true;
  }

  /** Whether all that is known of the row is on disk. */
  isWritten(id: number): boolean {
    return !this.#unwritten.has(id);
  }

  /** Writes what the disk wouldn't take before. Fails while it still doesn't. */
  catchUp(): void {
    if (this.#unwritten.size === 0) return;
    const text = "UPDATE automations SET status = ?, data = ? WHERE id = ?";
    const write = () => {
      for (const { id, status, data } of this.#unwritten.values())
        sql(this.#db, text).run(status, JSON.stringify(data), id);
    };
    durably(() => tx(this.#db, write));
    this.#unwritten.clear();
  }

  /**
   * Changes a row of any status: after a claim, or where nobody else can act. `data` is replaced whole. Fails if it can't be
   * written.
   */
  patch(id: number, { status, data, due }: Change & { due?: number }): void {
    this.catchUp();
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

  /** Its time, and when it was made, by a clock that was set by so much. */
  moveTimes(id: number, by: number): void {
    this.catchUp();
    const row = this.get(id);
    if (!row) return;
    const times = [row.created_at, row.due_at].map((at) => iso(Date.parse(at) + by));
    sql(this.#db, "UPDATE automations SET created_at = ?, due_at = ? WHERE id = ?").run(...times, id);
  }

  /** From now on the row runs with this maker's rights. */
  setMaker(id: number, createdBy: string, client?: string): void {
    this.catchUp();
    sql(
      this.#db,
      `UPDATE automations SET made_by = nullif(coalesce(made_by, created_by), $by), created_by = $by, client = $client
       WHERE id = $id`,
    ).run({ id, by: createdBy, client: client ?? null });
  }

  /** Moves the row only while it is still in `from`; false when another was first. Fails if it can't be written. */
  claim(id: number, from: string, to: string): boolean {
    this.catchUp();
    const text = "UPDATE automations SET status = ? WHERE id = ? AND status = ?";
    return durably(() => sql(this.#db, text).run(to, id, from)).changes === 1;
  }

  /** Ends a row that still waits, or is `also` in that status; false when it had ended before. It holds at once: see `note`. */
  cancel(id: number, also?: string): boolean {
    const row = this.get(id);
    if (!row || !["pending", "paused", also].includes(row.status)) return false;
    const data = { ...row.data, ended_at: iso(Date.now()), ...cancelledBy() };
    return this.note(id, { status: "cancelled", data });
  }

  remove(id: number): void {
    this.catchUp();
    sql(this.#db, "DELETE FROM automations WHERE id = ?").run(id);
  }

  close(): void {
    closeDb(this.#db);
  }
}

type StoredAutomation = Omit<AutomationOf<AutomationKind>, "data" | "client" | "made_by"> &
  Record<"client" | "made_by", string | null> & { data: string };

const read = ({ client, made_by, ...row }: StoredAutomation) =>
  ({ ...row, ...(client && { client }), ...(made_by && { made_by }), data: JSON.parse(row.data) }) as AutomationRow;
