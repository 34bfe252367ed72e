import { type CallSource, callSource } from "../accounts/context.ts";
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
} from "./db.ts";

export type AuditOutcome =
  /** Passed the checks; a confirm token was issued. */
  | "previewed"
  | "rejected"
  /** Sent, and taken by the broker. */
  | "executed"
  | "dry_run"
  | "failed"
  /** The link was lost after the order had left: nobody knows whether it was executed. */
  | "unknown";

const OPENED: ReadonlySet<AuditOutcome> = new Set(["executed", "unknown", "dry_run"]);

export interface AuditEntry {
  id: number;
  at: string;
  outcome: AuditOutcome;
  token: string | null;
  action: string;
  symbol: string | null;
  request: unknown;
  detail: unknown;
  account: string | null;
  source: CallSource | null;
}

export interface AuditRecord {
  token?: string | null;
  action: string;
  symbol?: string | null;
  request: unknown;
  detail?: unknown;
  account?: string | null;
  source?: CallSource | null;
}

/** Every preview, refusal and order, with who asked for it. Rows are only ever added. */
export class AuditLog {
  readonly #db: Db;
  readonly #scope: AccountScope;

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`CREATE TABLE IF NOT EXISTS audit (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      at TEXT NOT NULL,
      outcome TEXT NOT NULL,
      token TEXT,
      action TEXT NOT NULL,
      symbol TEXT,
      request TEXT NOT NULL,
      detail TEXT NOT NULL
    )`);
    addAccountColumn(this.#db, "audit");
    addColumns(this.#db, "audit", { source: "TEXT" });
  }

  record(outcome: AuditOutcome, entry: AuditRecord): void {
    sql(
      this.#db,
      `INSERT INTO audit (at, outcome, token, action, symbol, request, detail, account, source)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      new Date().toISOString(),
      outcome,
      entry.token ?? null,
      entry.action,
      entry.symbol ?? null,
      JSON.stringify(entry.request ?? null),
      JSON.stringify(entry.detail ?? null),
      entry.account ?? this.#scope() ?? null,
      entry.source ?? callSource() ?? null,
    );
  }

  /** Newest first; of every account when there is none. */
  recent(limit = 20, account: AccountRef = this.#scope()): AuditEntry[] {
    const columns = "id, at, outcome, token, action, symbol, request, detail, account, source";
    const rows = account
      ? sql<AuditRow>(this.#db, `SELECT ${columns} FROM audit WHERE account = ? ORDER BY id DESC LIMIT ?`).all(
          account,
          limit,
        )
      : sql<AuditRow>(this.#db, `SELECT ${columns} FROM audit ORDER BY id DESC LIMIT ?`).all(limit);
    return rows.map((row) => ({ ...row, request: JSON.parse(row.request), detail: JSON.parse(row.detail) }));
  }

  /** When the account's new orders went out, or were validated in DRY_RUN, within the last `ms`; the latest first. */
  opened(account: string, ms: number): number[] {
    const since = new Date(Date.now() - ms).toISOString();
    const times: number[] = [];
    // Only as far back as asked: the log may hold a million rows.
    const rows = sql<AuditRow>(
      this.#db,
      "SELECT at, outcome, action FROM audit WHERE account = ? ORDER BY id DESC",
    ).iterate(account);
    for (const { at, outcome, action } of rows) {
      if (at <= since) break;
      if (action === "open" && OPENED.has(outcome)) times.push(Date.parse(at));
    }
    return times;
  }

  claimLegacy(account: string): number {
    return claimLegacyRows(this.#db, "audit", account);
  }

  close(): void {
    closeDb(this.#db);
  }
}

type AuditRow = AuditEntry & { request: string; detail: string };
