import { type AccountRef, type AccountScope, claimLegacyRows, type Db, hasColumn, openDb, sql, tx } from "./db.ts";

export interface EquityRow {
  /** Unix seconds of the broker's clock. */
  time: number;
  balance: number;
  equity: number;
  floating: number;
  margin: number;
  margin_level: number | null;
  positions: number;
}

const DEFINITION = `(
  account TEXT,
  time INTEGER NOT NULL,
  balance REAL NOT NULL,
  equity REAL NOT NULL,
  floating REAL NOT NULL,
  margin REAL NOT NULL,
  margin_level REAL,
  positions INTEGER NOT NULL
)`;
const COLUMNS = "time, balance, equity, floating, margin, margin_level, positions";

/** Every account's equity over time; at most one row for each second of its server's clock. */
export class EquityLog {
  readonly #db: Db;
  readonly #scope: AccountScope;

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`CREATE TABLE IF NOT EXISTS equity_log ${DEFINITION}`);
    if (!hasColumn(this.#db, "equity_log", "account")) this.#rebuild();
    this.#db.exec(`
      CREATE UNIQUE INDEX IF NOT EXISTS equity_log_account_time ON equity_log (coalesce(account, ''), time);
      CREATE INDEX IF NOT EXISTS equity_log_by_account ON equity_log (account, time);
    `);
  }

  add(row: EquityRow, account: AccountRef = this.#scope()): void {
    sql(
      this.#db,
      `INSERT OR REPLACE INTO equity_log (account, ${COLUMNS})
       VALUES (@account, @time, @balance, @equity, @floating, @margin, @margin_level, @positions)`,
    ).run({ ...row, account: account ?? null });
  }

  /** Oldest first; of every account when there is none. */
  list(sinceUnix = 0, account: AccountRef = this.#scope()): EquityRow[] {
    return account
      ? sql<EquityRow>(this.#db, `SELECT ${COLUMNS} FROM equity_log WHERE account = ? AND time >= ? ORDER BY time`).all(
          account,
          sinceUnix,
        )
      : sql<EquityRow>(this.#db, `SELECT ${COLUMNS} FROM equity_log WHERE time >= ? ORDER BY time`).all(sinceUnix);
  }

  count(account: AccountRef = this.#scope()): number {
    const row = account
      ? sql<{ n: number }>(this.#db, "SELECT count(*) AS n FROM equity_log WHERE account = ?").get(account)
      : sql<{ n: number }>(this.#db, "SELECT count(*) AS n FROM equity_log").get();
    return row!.n;
  }

  claimLegacy(account: string): number {
    // Where the account has a row of the same second already, that one stays.
    return claimLegacyRows(
      this.#db,
      "equity_log",
      account,
      "DELETE FROM equity_log WHERE account IS NULL AND time IN (SELECT time FROM equity_log WHERE account = ?)",
    );
  }

  /** The first versions kept one row a second for all accounts together; no added column can loosen that. */
  #rebuild(): void {
    tx(this.#db, () =>
      this.#db.exec(`
        CREATE TABLE equity_log_new ${DEFINITION};
        INSERT INTO equity_log_new (${COLUMNS}) SELECT ${COLUMNS} FROM equity_log;
        DROP TABLE equity_log;
        ALTER TABLE equity_log_new RENAME TO equity_log;
      `),
    );
  }
}
