import { type Db, sql } from "./db.ts";

/** What a user has declined to an AI. */
export interface DeclinedDeed {
  account: string;
  /** The AI's lasting name. */
  ai: string;
  /** By `shared/deed-names.ts`. */
  deed: string;
  /** Of how much, where that is known. */
  lots: number | null;
  at: number;
}

/** What users have lately declined to their AIs: it holds after a restart, too. */
export class DeclinedDeeds {
  readonly #db: Db;
  #known: DeclinedDeed[] | undefined;

  constructor(db: Db) {
    this.#db = db;
    db.exec(`CREATE TABLE IF NOT EXISTS declined_deeds (
      account TEXT NOT NULL,
      ai TEXT NOT NULL,
      deed TEXT NOT NULL,
      lots REAL,
      at INTEGER NOT NULL,
      PRIMARY KEY (account, ai, deed)
    )`);
  }

  /** Those of all accounts, with when each was declined, by the clock that shows `now`. */
  all(now: number): readonly DeclinedDeed[] {
    if (this.#known) return this.#known;
    // What can't be read isn't asked for each time.
    this.#known = [];
    const ahead = now - Date.now();
    const rows = sql<DeclinedDeed>(this.#db, "SELECT account, ai, deed, lots, at FROM declined_deeds").all();
    this.#known = rows.map((row) => ({ ...row, at: Math.min(now, row.at + ahead) }));
    return this.#known;
  }

  /** On a full disk it holds until the program ends. */
  keep(no: DeclinedDeed): void {
    this.#known = [...this.all(no.at).filter((one) => !isSame(one, no)), no];
    const { account, ai, deed, lots } = no;
    sql(this.#db, "INSERT OR REPLACE INTO declined_deeds (account, ai, deed, lots, at) VALUES (?, ?, ?, ?, ?)").run(
      account,
      ai,
      deed,
      lots,
      Date.now(),
    );
  }

  drop(no: DeclinedDeed): void {
    this.#known = this.#known?.filter((one) => !isSame(one, no));
    sql(this.#db, "DELETE FROM declined_deeds WHERE account = ? AND ai = ? AND deed = ?").run(
      no.account,
      no.ai,
      no.deed,
    );
  }
}

const isSame = (one: DeclinedDeed, other: DeclinedDeed): boolean =>
  one.account === other.account && one.ai === other.ai && one.deed === other.deed;
