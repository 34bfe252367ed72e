import type { ConditionalOrder } from "../automation/records.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { type Db, sql } from "./db.ts";

/** What a user has declined to an AI. */
export interface DeclinedDeed {
  /** The AI's lasting name. */
  ai: string;
  symbol: string;
  /** It would have risked more, as every new order does. */
  risky: boolean;
  /** Where it wouldn't: whether it closes or cancels, or changes levels. Without this it may be either. */
  does?: "end" | "change";
  /** And the positions and orders to which it does that. Without these it may be any. */
  tickets?: readonly number[];
  /** The slip or waiting work by which it was declined, where its user may take just that back. */
  of?: string | number;
  at: number;
}

/** What waited, at the broker or for its condition or time, until somebody ended it. */
export interface EndedWait {
  account: string;
  /** The ticket of an order, or the number of a conditional one or a task. */
  id: number;
  order?: Pick<PendingOrder, "symbol" | "type" | "volume" | "price_open">;
  conditional?: Pick<ConditionalOrder, "order" | "condition">;
  /** What a scheduled task asks for. */
  prompt?: string;
  /** The AI that has ended it (`lastingName`, or its seat); none where its user has. */
  ai?: string;
  /** The lasting names of the AIs that need no word of it. */
  known: readonly string[];
  at: number;
}

/** So long ago nothing is of late. */
const KEPT_MS = 24 * 3_600_000;

/** Notes of one kind on what has happened of late: they hold after a restart, too. */
export class LateNotes<Note extends { at: number }> {
  readonly #db: Db;
  readonly #kind: string;
  readonly #keyOf: (note: Omit<Note, "at">) => readonly unknown[];
  #known: Note[] | undefined;

  /** `keyOf`: of notes with the same key only the last one holds. */
  constructor(db: Db, kind: string, keyOf: (note: Omit<Note, "at">) => readonly unknown[]) {
    this.#db = db;
    this.#kind = kind;
    this.#keyOf = keyOf;
    db.exec(`DROP TABLE IF EXISTS declined_deeds; DROP TABLE IF EXISTS declined_symbols;
      CREATE TABLE IF NOT EXISTS late_notes (
        kind TEXT NOT NULL,
        key TEXT NOT NULL,
        note TEXT NOT NULL,
        at INTEGER NOT NULL,
        PRIMARY KEY (kind, key)
      )`);
  }

  /** The oldest first, with when each was made by the clock that shows `now`. */
  all(now: number): readonly Note[] {
    if (this.#known) return this.#known;
    // What can't be read isn't asked for each time.
    this.#known = [];
    const ahead = now - Date.now();
    const query = "SELECT note, at FROM late_notes WHERE kind = ? ORDER BY at";
    const rows = sql<{ note: string; at: number }>(this.#db, query).all(this.#kind);
    this.#known = rows.map(({ note, at }) => ({ ...JSON.parse(note), at: Math.min(now, at + ahead) }));
    return this.#known;
  }

  /** On a full disk it holds until the program ends. */
  keep(note: Note): void {
    const key = this.#key(note);
    const isOther = (one: Note) => this.#key(one) !== key && note.at - one.at < KEPT_MS;
    this.#known = [...this.all(note.at).filter(isOther), note];
    const now = Date.now();
    sql(this.#db, "DELETE FROM late_notes WHERE at < ?").run(now - KEPT_MS);
    const insert = "INSERT OR REPLACE INTO late_notes (kind, key, note, at) VALUES (?, ?, ?, ?)";
    sql(this.#db, insert).run(this.#kind, key, JSON.stringify(note), now);
  }

  drop(note: Omit<Note, "at">): void {
    const key = this.#key(note);
    this.#known = this.#known?.filter((one) => this.#key(one) !== key);
    sql(this.#db, "DELETE FROM late_notes WHERE kind = ? AND key = ?").run(this.#kind, key);
  }

  #key(note: Omit<Note, "at">): string {
    return JSON.stringify(this.#keyOf(note));
  }
}
