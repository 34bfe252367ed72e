import type { OpenRequest, Position, TradeReply } from "../bridge/records.ts";
import type { Level } from "../broker/levels-seen.ts";
import type { MissingLevels } from "../risk/missing-levels.ts";
import type { AuditRecord } from "./audit.ts";
import { addColumns, type Db, sql } from "./db.ts";

/** A terminal that can't be read at once is asked for this long. */
const LOOKING_MS = 30_000;
/** What isn't listed by then never will be. */
const LISTED_MS = 7 * 86_400_000;

/** A grid that the expert has closed at its target. */
export interface ReachedGrid {
  id: number;
  at: number;
  /** What the expert was to close of it, with commas; without them, all that there is of the grid is to go. */
  tickets: string | null;
}

/** A position that has another ticket in the terminal than the one under which it was opened. */
export interface RenumberedPosition {
  first: number;
  now: number;
  /** 1 where the first one is that of what still waited of its order: the program knows the position by the other one then. */
  apart: 0 | 1;
}

export type ListedPosition = Pick<Position, "ticket" | "sl" | "tp">;

/** What the program is still to see to on positions and grids. */
export class Owed {
  readonly #db: Db;
  readonly #since = Date.now();

  constructor(db: Db) {
    this.#db = db;
    // Positions that were to open with a stop or a target, until somebody has seen whether they have.
    db.exec(`CREATE TABLE IF NOT EXISTS unseen_levels (
      at INTEGER NOT NULL,
      account TEXT NOT NULL,
      ticket INTEGER NOT NULL,
      PRIMARY KEY (account, ticket)
    )`);
    // Its terminal was late to list it: nobody else looks for that one.
    addColumns(db, "unseen_levels", { late: "INTEGER NOT NULL DEFAULT 0" });
    // The stops and targets that a broker has left out, until the program has set them.
    db.exec(`CREATE TABLE IF NOT EXISTS missing_levels (
      account TEXT NOT NULL,
      ticket INTEGER NOT NULL,
      symbol TEXT NOT NULL,
      sl REAL NOT NULL,
      tp REAL NOT NULL,
      PRIMARY KEY (account, ticket)
    )`);
    // The grids whose target was reached, until nothing of them is left.
    db.exec(`CREATE TABLE IF NOT EXISTS reached_grids (
      account TEXT NOT NULL,
      id INTEGER NOT NULL,
      at INTEGER NOT NULL,
      PRIMARY KEY (account, id)
    )`);
    addColumns(db, "reached_grids", { tickets: "TEXT" });
    // The positions that have another ticket in the terminal than the one under which they were opened.
    db.exec(`CREATE TABLE IF NOT EXISTS renumbered_positions (
      account TEXT NOT NULL,
      first INTEGER NOT NULL,
      now INTEGER NOT NULL,
      PRIMARY KEY (account, first)
    )`);
    addColumns(db, "renumbered_positions", { apart: "INTEGER NOT NULL DEFAULT 0" });
    // The open positions of each account with their levels, as they were listed last.
    db.exec("CREATE TABLE IF NOT EXISTS listed_positions (account TEXT PRIMARY KEY, positions TEXT NOT NULL)");
  }

  noteOpened(account: string, { action, request, detail }: AuditRecord): void {
    const { sl, tp } = request as Pick<OpenRequest, "sl" | "tp">;
    const { order, deal, filled_volume } = (detail ?? {}) as TradeReply;
    if (action !== "open" || !order || !(deal || filled_volume) || !(sl || tp)) return;
    sql(this.#db, "INSERT OR REPLACE INTO unseen_levels (at, account, ticket) VALUES (?, ?, ?)").run(
      Date.now(),
      account,
      order,
    );
  }

  /**
   * The positions of which nobody has seen whether they have their stop and target, nor is about to: whoever has sent an
   * order looks at it within `lookingMs` of its answer.
   */
  unseenLevels(account: string, lookingMs = LOOKING_MS): number[] {
    const before = Math.max(this.#since, Date.now() - lookingMs);
    return sql<{ ticket: number }>(
      this.#db,
      "SELECT ticket FROM unseen_levels WHERE account = ? AND at <= ? AND NOT late",
    )
      .all(account, before)
      .map(({ ticket }) => ticket);
  }

  /** The positions that their terminal was late to list, and that nobody has seen since. */
  lateLevels(account: string): number[] {
    return sql<{ ticket: number }>(this.#db, "SELECT ticket FROM unseen_levels WHERE account = ? AND late AND at > ?")
      .all(account, Date.now() - LISTED_MS)
      .map(({ ticket }) => ticket);
  }

  keepLate(account: string, tickets: readonly number[]): void {
    // An order whose answer was lost was never noted as opened.
    const text = `INSERT INTO unseen_levels (at, account, ticket, late) SELECT ?, ?, value, 1 FROM json_each(?) WHERE true
       ON CONFLICT DO UPDATE SET late = 1`;
    sql(this.#db, text).run(Date.now(), account, JSON.stringify(tickets));
  }

  seenLevels(account: string, tickets: readonly number[]): void {
    const text = "DELETE FROM unseen_levels WHERE account = ? AND ticket IN (SELECT value FROM json_each(?))";
    sql(this.#db, text).run(account, JSON.stringify(tickets));
  }

  /** What the program is still to set on this account's positions. */
  missingLevels(account: string): MissingLevels[] {
    return sql<MissingLevels>(this.#db, "SELECT ticket, symbol, sl, tp FROM missing_levels WHERE account = ?").all(
      account,
    );
  }

  keepMissing(account: string, { ticket, symbol, sl, tp }: MissingLevels): void {
    const text = "INSERT OR REPLACE INTO missing_levels (account, ticket, symbol, sl, tp) VALUES (?, ?, ?, ?, ?)";
    sql(this.#db, text).run(account, ticket, symbol, sl, tp);
  }

  /** These levels aren't set any more. */
  dropUnwanted(account: string, ticket: number, levels: readonly Level[]): void {
    const text = "UPDATE missing_levels SET sl = iif(?, 0, sl), tp = iif(?, 0, tp) WHERE account = ? AND ticket = ?";
    sql(this.#db, text).run(Number(levels.includes("sl")), Number(levels.includes("tp")), account, ticket);
  }

  dropMissing(account: string, ticket: number): void {
    sql(this.#db, "DELETE FROM missing_levels WHERE account = ? AND ticket = ?").run(account, ticket);
  }

  renumbered(account: string): RenumberedPosition[] {
    const text = "SELECT first, now, apart FROM renumbered_positions WHERE account = ?";
    return sql<RenumberedPosition>(this.#db, text).all(account);
  }

  keepRenumbered(account: string, { first, now, apart }: RenumberedPosition): void {
    const text = "INSERT OR REPLACE INTO renumbered_positions (account, first, now, apart) VALUES (?, ?, ?, ?)";
    sql(this.#db, text).run(account, first, now, apart);
  }

  /** What was open when the account was looked at last. */
  listed(account: string): ListedPosition[] {
    return JSON.parse(this.#listed(account) ?? "[]");
  }

  keepListed(account: string, positions: readonly ListedPosition[]): void {
    const text = JSON.stringify(positions.map(({ ticket, sl, tp }) => ({ ticket, sl, tp })));
    // They are looked at each second, and seldom change.
    if (text === this.#listed(account)) return;
    sql(this.#db, "INSERT OR REPLACE INTO listed_positions (account, positions) VALUES (?, ?)").run(account, text);
  }

  #listed(account: string): string | undefined {
    const text = "SELECT positions FROM listed_positions WHERE account = ?";
    return sql<{ positions: string }>(this.#db, text).get(account)?.positions;
  }

  /** The grids of which nothing may stay, and since when. */
  reachedGrids(account: string): ReachedGrid[] {
    return sql<ReachedGrid>(this.#db, "SELECT id, at, tickets FROM reached_grids WHERE account = ?").all(account);
  }

  keepReached(account: string, { id, at, tickets }: ReachedGrid): void {
    const text = "INSERT OR REPLACE INTO reached_grids (account, id, at, tickets) VALUES (?, ?, ?, ?)";
    sql(this.#db, text).run(account, id, at, tickets);
  }

  dropReached(account: string, id: number): void {
    sql(this.#db, "DELETE FROM reached_grids WHERE account = ? AND id = ?").run(account, id);
  }
}
