import { type Db, sql } from "./db.ts";

/** What users have lately declined to their AIs: it holds after a restart, too. */
export class DeclinedDeeds {
  readonly #db: Db;

  constructor(db: Db) {
    this.#db = db;
    db.exec(`CREATE TABLE IF NOT EXISTS declined_deeds (
      account TEXT NOT NULL,
      deed TEXT NOT NULL,
      at INTEGER NOT NULL,
      PRIMARY KEY (account, deed)
    )`);
  }

  /** The account's, with when each was declined. Older ones are dropped. */
  since(account: string, at: number): { deed: string; at: number }[] {
    sql(this.#db, "DELETE FROM declined_deeds WHERE account = ? AND at < ?").run(account, at);
    return sql<{ deed: string; at: number }>(this.#db, "SELECT deed, at FROM declined_deeds WHERE account = ?").all(
      account,
    );
  }

  keep(account: string, deed: string): void {
    sql(this.#db, "INSERT OR REPLACE INTO declined_deeds (account, deed, at) VALUES (?, ?, ?)").run(
      account,
      deed,
      Date.now(),
    );
  }

  drop(account: string, deed: string): void {
    sql(this.#db, "DELETE FROM declined_deeds WHERE account = ? AND deed = ?").run(account, deed);
  }
}
