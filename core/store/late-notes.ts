import { type Db, sql } from "./db.ts";

/** What a user has declined to an AI. */
export interface DeclinedDeed {
  /** The AI's lasting name. */
  ai: string;
  symbol: string;
  /** It would have risked more, as every new order does. */
  risky: boolean;
  at: number;
}

type Key = Omit<DeclinedDeed, "at">;

/** What users have lately declined to their AIs: it holds after a restart, too. */
export class DeclinedDeeds {
  readonly #db: Db;
  #known: DeclinedDeed[] | undefined;

  constructor(db: Db) {
    this.#db = db;
    db.exec(`DROP TABLE IF EXISTS declined_deeds;
      CREATE TABLE IF NOT EXISTS declined_symbols (
        ai TEXT NOT NULL,
        symbol TEXT NOT NULL,
        risky INTEGER NOT NULL,
        at INTEGER NOT NULL,
        PRIMARY KEY (ai, symbol, risky)
      )`);
  }

  /** The oldest first, with when each was declined by the clock that shows `now`. */
  all(now: number): readonly DeclinedDeed[] {
    if (this.#known) return this.#known;
    // What can't be read isn't asked for each time.
    this.#known = [];
    const ahead = now - Date.now();
    const rows = sql<DeclinedDeed>(this.#db, "SELECT ai, symbol, risky, at FROM declined_symbols ORDER BY at").all();
    this.#known = rows.map((row) => ({ ...row, risky: Boolean(row.risky), at: Math.min(now, row.at + ahead) }));
    return this.#known;
  }

  /** On a full disk it holds until the program ends. */
  keep(no: DeclinedDeed): void {
    this.#known = [...this.all(no.at).filter((one) => !isSame(one, no)), no];
    const insert = "INSERT OR REPLACE INTO declined_symbols (ai, symbol, risky, at) VALUES (?, ?, ?, ?)";
    sql(this.#db, insert).run(no.ai, no.symbol, Number(no.risky), Date.now());
  }

  drop(no: Key): void {
    this.#known = this.#known?.filter((one) => !isSame(one, no));
    const remove = "DELETE FROM declined_symbols WHERE ai = ? AND symbol = ? AND risky = ?";
    sql(this.#db, remove).run(no.ai, no.symbol, Number(no.risky));
  }
}

const isSame = (one: Key, other: Key): boolean =>
  one.ai === other.ai && one.symbol === other.symbol && one.risky === other.risky;
