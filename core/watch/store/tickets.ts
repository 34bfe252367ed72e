/*
 * Keeps a row for each order that a watch has opened and follows it from open to settled. Two
 * columns carry that state: closed_at is NULL while the ticket is open, and outcome is NULL until
 * it is settled. The changes to a row go through one private method and the reads through another,
 * which turns the JSON columns back into objects.
 */
import {
  type TicketLevel,
  type TicketLevels,
  type TicketOutcome,
  ticketLevels,
  ticketOutcome,
  type WatchFinding,
  type WatchTicket,
} from "../../../shared/watch.ts";
import { iso } from "../../iso.ts";
import { type Db, sql } from "../../store/db.ts";
import { readJson } from "../../store/json.ts";

type Row = Omit<WatchTicket, "outcome" | "levels"> & { outcome: string | null; levels: string | null };
/**
 * Both parts are needed: the table's primary key is the pair, not the ticket number alone.
 */
type Key = Pick<WatchTicket, "watch_id" | "ticket">;

const storedOutcome = ticketOutcome.nullable();
const storedLevels = ticketLevels.nullable();

/** The orders that watches opened: open, then closed, then settled. They outlive their watch. */
export class Tickets {
  readonly #db: Db;

  constructor(db: Db) {
    this.#db = db;
  }

  /**
   * REPLACE drops an older row of the same key, and with it its closing time, outcome and levels.
   * A finding without a size keeps its stop in first_sl only: with sl 1.1 and tp 1.3, own_sl and
   * own_tp become 0, which is not NULL.
   */
  addTicket(found: WatchFinding, ticket: number, now: number): void {
    const { watch_id, account, id, symbol, side, entry = 0, sl, tp = 0, size } = found;
    sql(
      this.#db,
      `INSERT OR REPLACE INTO watch_tickets (watch_id, account, ticket, finding_id, symbol, side, first_sl, own_sl, own_price,
         own_tp, opened_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(watch_id, account, ticket, id, symbol, side, sl, size ? sl : 0, entry, size ? tp : 0, iso(now));
  }

  /** Oldest first, as is a watch's list. */
  openTickets(account: string): WatchTicket[] {
    return this.#where("account = ? AND closed_at IS NULL ORDER BY opened_at", account);
  }

  openOf(watchId: number): WatchTicket[] {
    return this.#where("watch_id = ? AND closed_at IS NULL ORDER BY opened_at", watchId);
  }

  ofFinding(findingId: number): WatchTicket | undefined {
    return this.#where("finding_id = ?", findingId)[0];
  }

  /**
   * An open ticket is left out without a condition of its own, as a NULL closed_at fails the
   * comparison.
   */
  unsettled(account: string, since: number): WatchTicket[] {
    return this.#where("account = ? AND closed_at >= ? AND outcome IS NULL ORDER BY closed_at", account, iso(since));
  }

  /** The latest closed first. */
  settled(watchId: number, limit: number): WatchTicket[] {
    return this.#where("watch_id = ? AND outcome IS NOT NULL ORDER BY closed_at DESC LIMIT ?", watchId, limit);
  }

  setFirstSl(key: Key, sl: number): void {
    this.#set(key, "first_sl = ?", sl);
  }

  /**
   * The level becomes part of a column name, so each TicketLevel needs its own_ column in the
   * table. With NULL in own_sl, ofTicket no longer says that the watch moves the stop.
   */
  setOwn(key: Key, level: TicketLevel, value: number | null): void {
    this.#set(key, `own_${level} = ?`, value);
  }

  setLevels(key: Key, levels: TicketLevels): void {
    this.#set(key, "levels = ?", JSON.stringify(levels));
  }

  /**
   * The first closing time stays: closed at 12:00 and again at 12:05, it keeps 12:00.
   */
  closeTicket(key: Key, now: number): void {
    this.#set(key, "closed_at = coalesce(closed_at, ?)", iso(now));
  }

  /**
   * The outcome goes too, or `unsettled` would pass the ticket over after its next closing.
   */
  reopen(key: Key): void {
    this.#set(key, "closed_at = NULL, outcome = NULL");
  }

  setOutcome(key: Key, outcome: TicketOutcome): void {
    this.#set(key, "outcome = ?", JSON.stringify(outcome));
  }

  /**
   * `change` is SQL text; its values are bound first, then the key, in the order of the question
   * marks.
   */
  #set({ watch_id, ticket }: Key, change: string, ...values: unknown[]): void {
    const text = `UPDATE watch_tickets SET ${change} WHERE watch_id = ? AND ticket = ?`;
    sql(this.#db, text).run(...values, watch_id, ticket);
  }

  #where(condition: string, ...values: unknown[]): WatchTicket[] {
    return sql<Row>(this.#db, `SELECT * FROM watch_tickets WHERE ${condition}`)
      .all(...values)
      .map((row) => ({
        ...row,
        outcome: readJson(storedOutcome, row.outcome, null),
        levels: readJson(storedLevels, row.levels, null),
      }));
  }
}
