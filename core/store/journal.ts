import { z } from "zod";
import type { JournalTags } from "../../shared/journal.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { UserWish } from "./context/records.ts";
import {
  type AccountRef,
  type AccountScope,
  addAccountColumn,
  addColumns,
  claimLegacyRows,
  closeDb,
  type Db,
  openDb,
  sql,
  whereGiven,
} from "./db.ts";
import { readJson } from "./json.ts";
import { restoreRows, type StoredRow, tableRows } from "./snapshot.ts";

const TABLE = { name: "journal", key: "id" };

export interface JournalNote {
  id: number;
  at: string;
  ticket: number | null;
  symbol: string | null;
  tags: string[];
  note: string;
  account: string | null;
  /** Whose words they are: "user", or an AI's source. Older notes don't tell. */
  created_by: string | null;
  /** In which mode it was written: in DRY_RUN, what it calls an order was only validated. Older notes don't tell. */
  mode: ExecutionMode | null;
}

interface JournalInput {
  note: string;
  ticket?: number | null;
  symbol?: string | null;
  tags?: string[];
  account?: AccountRef;
  by?: string;
  mode?: ExecutionMode;
}

interface JournalQuery {
  id?: number;
  account?: AccountRef;
  /** Notes written from here on, and before `until`. */
  since?: Date;
  until?: Date;
  symbols?: readonly string[];
  ticket?: number;
  tag?: string;
  limit?: number;
}

/** The user's own words on a position, which no AI's are. */
export const wishOf = ({ id, account, at, ticket, note, created_by }: JournalNote): UserWish[] =>
  created_by === "user" && ticket !== null
    ? [{ what: "journal note", id, account, at, text: `#${ticket}: ${note}` }]
    : [];

const tagList = z.array(z.string());
const toTag = (tag: string): string => tag.trim().toLowerCase();

/** The trader's notes, and those that AI callers write about their decisions. */
export class Journal {
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #removed = new Map<number, StoredRow>();

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`CREATE TABLE IF NOT EXISTS journal (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      at TEXT NOT NULL,
      ticket INTEGER,
      symbol TEXT,
      tags TEXT NOT NULL,
      note TEXT NOT NULL
    )`);
    addAccountColumn(this.#db, "journal");
    addColumns(this.#db, "journal", { created_by: "TEXT", mode: "TEXT" });
  }

  add(input: JournalInput, now = new Date()): JournalNote {
    const note = {
      at: now.toISOString(),
      ticket: input.ticket ?? null,
      symbol: input.symbol ?? null,
      tags: (input.tags ?? []).map(toTag).filter(Boolean),
      note: input.note,
      account: (input.account === undefined ? this.#scope() : input.account) ?? null,
      created_by: input.by ?? null,
      mode: input.mode ?? null,
    };
    const { lastInsertRowid } = sql(
      this.#db,
      `INSERT INTO journal (at, ticket, symbol, tags, note, account, created_by, mode)
       VALUES (@at, @ticket, @symbol, @tags, @note, @account, @created_by, @mode)`,
    ).run({ ...note, tags: JSON.stringify(note.tags) });
    return { id: Number(lastInsertRowid), ...note };
  }

  /** Newest first; of every account when there is none. */
  list(query: JournalQuery = {}): JournalNote[] {
    const account = query.account === undefined ? this.#scope() : query.account;
    const { where, values } = whereGiven(
      ["id = ?", query.id],
      ["account = ?", account ?? undefined],
      ["at >= ?", query.since?.toISOString()],
      ["at < ?", query.until?.toISOString()],
      ["symbol IN (SELECT value FROM json_each(?))", query.symbols && JSON.stringify(query.symbols)],
      ["ticket = ?", query.ticket],
      [
        "EXISTS (SELECT 1 FROM json_each(CASE WHEN json_valid(tags) THEN tags ELSE '[]' END) WHERE value = ?)",
        query.tag === undefined ? undefined : toTag(query.tag),
      ],
    );
    return sql<Omit<JournalNote, "tags"> & { tags: string }>(
      this.#db,
      `SELECT id, at, ticket, symbol, tags, note, account, created_by, mode FROM journal ${where} ORDER BY id DESC LIMIT ?`,
    )
      .all(...values, query.limit ?? 100)
      .map((row) => ({ ...row, tags: readJson(tagList, row.tags, []) }));
  }

  /** Every account that has notes, also one that was removed from the list, with all of its tags. */
  tags(): JournalTags[] {
    const rows = sql<JournalTags & { tags: string }>(
      this.#db,
      `SELECT account, json_group_array(DISTINCT value) FILTER (WHERE value IS NOT NULL) AS tags
       FROM journal LEFT JOIN json_each(CASE WHEN json_valid(tags) THEN tags ELSE '[]' END)
       WHERE account IS NOT NULL GROUP BY account`,
    ).all();
    return rows.map(({ account, tags }) => ({ account, tags: readJson(tagList, tags, []).sort() }));
  }

  /** Removes only the account's own note; of whatever account when there is none. */
  remove(id: number, account: AccountRef = this.#scope()): boolean {
    const { where, values } = whereGiven(["id = ?", id], ["account = ?", account || undefined]);
    const row = sql<StoredRow>(this.#db, `DELETE FROM journal ${where} RETURNING *`).get(...values);
    if (row) this.#removed.set(id, row);
    return row !== undefined;
  }

  /** Puts a note back that was removed since the program started, as it was. It may be there again already. */
  putBack(id: number, account: AccountRef = this.#scope()): boolean {
    const row = this.#removed.get(id);
    if (!row || (account && row.account !== account)) return false;
    this.#removed.delete(id);
    restoreRows(this.#db, TABLE, row.account as string | null, [row], []);
    return true;
  }

  snapshot(account: AccountRef = this.#scope()): StoredRow[] {
    return tableRows(this.#db, TABLE, account ?? null);
  }

  /** Answers how many rows changed; `after` as in `restoreRows`. */
  restore(rows: StoredRow[], account: AccountRef = this.#scope(), after?: StoredRow[]): number {
    const { put, gone } = restoreRows(this.#db, TABLE, account ?? null, rows, after);
    return put.length + gone.length;
  }

  claimLegacy(account: string): number {
    return claimLegacyRows(this.#db, "journal", account);
  }

  close(): void {
    closeDb(this.#db);
  }
}
