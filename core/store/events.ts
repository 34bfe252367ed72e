import type { ChangedLevels } from "../../shared/changed-levels.ts";
import { closedByBroker, stopHit } from "../analysis/deals.ts";
import type { Deal, TradeRequest } from "../bridge/records.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import {
  type AccountRef,
  type AccountScope,
  addAccountColumn,
  claimLegacyRows,
  type Db,
  openDb,
  sql,
  tx,
  whereGiven,
} from "./db.ts";

/**
 * The window's own alerts that fire. They are of another kind than the expert's: one that fires every minute would crowd
 * those out, and get_alert_log has them from the window.
 */
export const APP_ALERT = "app_alert";

/** What an AI has changed, placed or cancelled: no deal tells of it. */
export const AI_CHANGE = "ai_change";

const DAY_S = 86_400;
const MONTH_S = 30 * DAY_S;

export interface AiChange {
  /** Its `lastingName`, or its seat. */
  ai: string;
  action: TradeRequest["action"];
  symbol: string;
  ticket: number;
  /** Of a position or a waiting order. */
  changed?: ChangedLevels;
  /** Of an order that it has placed, such as "BUY_LIMIT". */
  type?: string;
  volume?: number;
  price?: number;
  time?: number;
}

export interface StoredEvent {
  id: number;
  received_at: string;
  /**
   * What the expert calls it: "deal", "alert", "auto_sl" and others; "unknown" when it says nothing. The program's own are
   * "warning", "refused", `APP_ALERT` and `AI_CHANGE`.
   */
  kind: string;
  source: "push" | "history";
  data: Record<string, unknown>;
  account: string | null;
}

interface EventQuery {
  account?: AccountRef;
  /** One, or any of several. */
  kind?: string | readonly string[];
  /** Of every kind but this one, or these. */
  notKind?: string | readonly string[];
  /** Of the event's own time on the broker's clock: from here on, and before `untilUnix`. */
  sinceUnix?: number;
  untilUnix?: number;
  limit?: number;
}

type EventRow = Omit<StoredEvent, "data"> & { data: string; event_time: number | null };

/** A deal is stored once, whether it was pushed live, read back from the history, or both. */
function dealKey(ticket: number | string, account: string | null): string {
  return account ? `${account}|deal:${ticket}` : `deal:${ticket}`;
}

/** The key of the change that goes on from the one with this id. */
const nextKey = (id: number, account: string): string => `${account}|after:${id}`;

/** From where an AI's earlier change began to where this one ends, if it only moves the same levels on. */
function wholeWay(before: AiChange, { ai, changed }: AiChange): ChangedLevels | undefined {
  const levels = Object.entries(changed ?? {}) as [keyof ChangedLevels, { from: number; to: number }][];
  const earlier = before.changed ?? {};
  const isSame = ai === before.ai && levels.length > 0 && levels.length === Object.keys(earlier).length;
  // Somebody else may have moved a level in between. That one was missing for a while, or is back, must stay to be read.
  const goesOn = ([level, { from, to }]: (typeof levels)[number]) =>
    from > 0 && earlier[level]?.to === from && earlier[level].from !== to;
  if (!isSame || !levels.every(goesOn)) return undefined;
  return Object.fromEntries(levels.map(([level, { to }]) => [level, { from: earlier[level]?.from, to }]));
}

/** What the experts push, kept for good. Rows are only added, but for `dropAhead`. */
export class EventStore {
  readonly #db: Db;
  readonly #scope: AccountScope;

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`CREATE TABLE IF NOT EXISTS events (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      received_at TEXT NOT NULL,
      kind TEXT NOT NULL,
      source TEXT NOT NULL,
      dedupe TEXT UNIQUE,
      event_time INTEGER,
      data TEXT NOT NULL
    )`);
    addAccountColumn(this.#db, "events");
    this.#db.exec(`
      CREATE INDEX IF NOT EXISTS events_by_account_time ON events (account, event_time);
      CREATE INDEX IF NOT EXISTS events_by_account_kind_time ON events (account, kind, event_time);
    `);
    this.#keepCounts();
    this.#dateUndated();
  }

  /** False when it is a deal that is stored already. */
  addPushed(event: Record<string, unknown>, account: AccountRef = this.#scope()): boolean {
    const kind = typeof event.event === "string" ? event.event : "unknown";
    const ticket = event.deal;
    const keyed = kind === "deal" && (typeof ticket === "number" || typeof ticket === "string");
    const owner = account || null;
    const dedupe = keyed ? dealKey(ticket, owner) : null;
    return this.#insert(kind, "push", dedupe, event, owner);
  }

  /**
   * An AI that moves a stop every minute would crowd out all else. So a change that goes on from the last event of its ticket
   * stands for both, and `recent` leaves out the earlier one.
   */
  addAiChange(change: AiChange, account: string): void {
    const last = sql<{ id: number; kind: string; data: string }>(
      this.#db,
      `SELECT id, kind, data FROM (SELECT * FROM events WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE ? IN (data ->> 'ticket', data ->> 'position_id') ORDER BY id DESC LIMIT 1`,
    ).get(account, change.ticket);
    const whole = last?.kind === AI_CHANGE ? wholeWay(JSON.parse(last.data), change) : undefined;
    const key = last && whole ? nextKey(last.id, account) : null;
    this.#insert(AI_CHANGE, "push", key, { ...change, ...(whole && { changed: whole }) }, account);
  }

  /** Takes back what was told of a task by a clock that was ahead: its time is still to come. */
  dropAhead(task: number, account: string): void {
    tx(this.#db, () => {
      const { changes } = sql(
        this.#db,
        `DELETE FROM events WHERE account = ? AND kind = 'refused' AND data ->> 'task' = ? AND received_at > ?`,
      ).run(account, task, new Date().toISOString());
      sql(this.#db, "UPDATE event_counts SET n = n - ? WHERE account = ?").run(changes, account);
    });
  }

  /** Answers how many of the deals were new. */
  addDealsFromHistory(deals: Deal[], account: AccountRef = this.#scope()): number {
    if (deals.length === 0) return 0;
    const owner = account || null;
    return tx(
      this.#db,
      () =>
        deals.filter((deal) => {
          const { ticket, position_id, symbol, type, entry, volume, price, profit, magic, time, own } = deal;
          const data = {
            event: "deal",
            deal: ticket,
            position_id,
            symbol,
            type,
            entry,
            volume,
            price,
            profit,
            magic,
            time,
            own,
            reason: closedByBroker(deal) ?? deal.reason,
            stop: stopHit(deal),
          };
          return this.#insert("deal", "history", dealKey(ticket, owner), data, owner);
        }).length,
    );
  }

  /** When a stored deal was made, on the broker's clock. */
  dealTime(ticket: number, account: string): number | undefined {
    const query = "SELECT event_time FROM events WHERE dedupe = ?";
    return sql<{ event_time: number | null }>(this.#db, query).get(dealKey(ticket, account))?.event_time ?? undefined;
  }

  /** The symbol of the position with this ticket, as far as its deals are stored. */
  symbolOf(position: number, account: AccountRef = this.#scope()): string | undefined {
    const query = `SELECT data ->> 'symbol' AS symbol FROM events
       WHERE account = ? AND kind = 'deal' AND data ->> 'position_id' = ? ORDER BY event_time DESC LIMIT 1`;
    return sql<{ symbol: string | null }>(this.#db, query).get(account || null, position)?.symbol ?? undefined;
  }

  /** The tickets of the stored trades that were made between two of the broker's times. */
  tradesBetween(sinceUnix: number, untilUnix: number, account: string): number[] {
    const query = `SELECT CAST(data ->> 'deal' AS INTEGER) AS ticket FROM events
       WHERE account = ? AND kind = 'deal' AND event_time >= ? AND event_time < ?
         AND dedupe IS NOT NULL AND data ->> 'type' IN ('BUY', 'SELL')`;
    const rows = sql<{ ticket: number }>(this.#db, query).all(account, sinceUnix, untilUnix);
    return rows.map(({ ticket }) => ticket);
  }

  /** Whether the expert told of this deal as it was made. */
  wasPushed(ticket: number, account: string): boolean {
    const query = "SELECT 1 FROM events WHERE dedupe = ? AND source = 'push'";
    return sql(this.#db, query).get(dealKey(ticket, account)) !== undefined;
  }

  /**
   * The seconds that the broker's clock was ahead of UTC between two of its times, as the deals show that the expert told
   * of as they were made. One that it told late shows less, so the largest counts; none without such a deal.
   */
  clockAhead(sinceUnix: number, untilUnix: number, account: AccountRef = this.#scope()): number | undefined {
    const query = `SELECT max(event_time - unixepoch(received_at)) AS ahead FROM events
       WHERE account IS ? AND kind = 'deal' AND event_time >= ? AND event_time < ? AND source = 'push'`;
    const row = sql<{ ahead: number | null }>(this.#db, query).get(account || null, sinceUnix, untilUnix);
    return row?.ahead ?? undefined;
  }

  /**
   * What the broker's clock showed at `at` (ms of ours), also before its terminal has told that since the program's start: as
   * the deals of the month before tell, if any does.
   */
  brokerTimeAt(at: number, account: AccountRef = this.#scope()): number | undefined {
    const seconds = Math.floor(at / 1000);
    const ahead = this.clockAhead(seconds - MONTH_S, seconds + DAY_S, account);
    return ahead === undefined ? undefined : seconds + serverUtcOffsetHours(ahead, 0) * 3600;
  }

  /** Newest first by the event's own time, or by its arrival where it tells none; of every account when there is none. */
  recent(query: EventQuery = {}): StoredEvent[] {
    const account = query.account === undefined ? this.#scope() : query.account;
    const { kind, limit = 50 } = query;
    // Read account by account and kind by kind, so that an index answers every query without sorting the table.
    const rows = (account ? [account] : this.#accounts())
      .flatMap((owner) => [kind].flat().flatMap((one) => this.#newest(owner, one, query, limit)))
      .sort((a, b) => (b.event_time ?? 0) - (a.event_time ?? 0) || b.id - a.id)
      .slice(0, limit);
    return rows.map(({ event_time: _, ...row }) => ({ ...row, data: JSON.parse(row.data) }));
  }

  /** Whatever is stored from now on has a higher id. */
  lastId(): number {
    return sql<{ id: number | null }>(this.#db, "SELECT max(id) AS id FROM events").get()?.id ?? 0;
  }

  /** All that was stored after this id, in that order; of every account when there is none. */
  after(id: number, account: AccountRef = this.#scope()): StoredEvent[] {
    return sql<Omit<EventRow, "event_time">>(
      this.#db,
      `SELECT id, received_at, kind, source, data, account FROM events
       WHERE id > @id AND (@account IS NULL OR account = @account) ORDER BY id`,
    )
      .all({ id, account: account || null })
      .map((row) => ({ ...row, data: JSON.parse(row.data) }));
  }

  count(account: AccountRef = this.#scope()): number {
    const row = account
      ? sql<{ n: number }>(this.#db, "SELECT n FROM event_counts WHERE account = ?").get(account)
      : sql<{ n: number }>(this.#db, "SELECT coalesce(sum(n), 0) AS n FROM event_counts").get();
    return row?.n ?? 0;
  }

  claimLegacy(account: string): number {
    return tx(this.#db, () => {
      // A deal that this account has already stored gives way to the older row.
      const rows = claimLegacyRows(
        this.#db,
        "events",
        account,
        `UPDATE OR REPLACE events SET dedupe = ? || '|' || dedupe
         WHERE account IS NULL AND dedupe IS NOT NULL AND instr(dedupe, '|') = 0`,
      );
      if (rows > 0) this.#countAll();
      return rows;
    });
  }

  #insert(
    kind: string,
    source: StoredEvent["source"],
    dedupe: string | null,
    data: { time?: unknown },
    account: string | null,
  ): boolean {
    const now = new Date();
    const time = Number.isFinite(data.time) ? data.time : this.#arrival(now.getTime(), account);
    const { changes } = sql(
      this.#db,
      `INSERT INTO events (received_at, kind, source, dedupe, event_time, data, account)
       VALUES (?, ?, ?, ?, ?, ?, ?) ON CONFLICT (dedupe) DO NOTHING`,
    ).run(now.toISOString(), kind, source, dedupe, time, JSON.stringify(data), account);
    return changes > 0;
  }

  /** On the broker's clock; on UTC while nobody knows that. */
  #arrival(at: number, account: string | null): number {
    return this.brokerTimeAt(at, account) ?? Math.floor(at / 1000);
  }

  /** Earlier versions gave no time to an event that told none, and listed it below all others. */
  #dateUndated(): void {
    for (const account of this.#accounts()) {
      const undated = sql<{ id: number; received_at: string }>(
        this.#db,
        "SELECT id, received_at FROM events WHERE account IS ? AND event_time IS NULL",
      ).all(account);
      if (undated.length === 0) continue;
      const date = sql(this.#db, "UPDATE events SET event_time = ? WHERE id = ?");
      tx(this.#db, () => {
        for (const { id, received_at } of undated) date.run(this.#arrival(Date.parse(received_at), account), id);
      });
    }
  }

  /** Counted as they are written: counting a million rows at every call, or every start, takes too long. */
  #keepCounts(): void {
    if (sql(this.#db, "SELECT 1 FROM sqlite_master WHERE name = 'events_counted'").get()) return;
    tx(this.#db, () => {
      this.#db.exec(`
        CREATE TABLE IF NOT EXISTS event_counts (account TEXT PRIMARY KEY, n INTEGER NOT NULL);
        CREATE TRIGGER events_counted AFTER INSERT ON events BEGIN
          INSERT INTO event_counts (account, n) VALUES (coalesce(new.account, ''), 1)
            ON CONFLICT (account) DO UPDATE SET n = n + 1;
        END;
      `);
      this.#countAll();
    });
  }

  #countAll(): void {
    this.#db.exec(`
      DELETE FROM event_counts;
      INSERT INTO event_counts (account, n) SELECT coalesce(account, ''), count(*) FROM events GROUP BY 1;
    `);
  }

  /** Every account that has events, and null for those without one. */
  #accounts(): (string | null)[] {
    const rows = sql<{ account: string }>(this.#db, "SELECT account FROM event_counts").all();
    return rows.map(({ account }) => account || null);
  }

  #newest(
    account: string | null,
    kind: string | undefined,
    { notKind, sinceUnix, untilUnix }: EventQuery,
    limit: number,
  ): EventRow[] {
    const { where, values } = whereGiven(
      ["account IS ?", account],
      ["kind = ?", kind],
      ...[notKind].flat().map((kind): [string, unknown] => ["kind != ?", kind]),
      ["event_time >= ?", sinceUnix],
      ["event_time < ?", untilUnix],
    );
    return sql<EventRow>(
      this.#db,
      `SELECT id, received_at, kind, source, data, account, event_time FROM events
       ${where} AND (kind != '${AI_CHANGE}' OR NOT EXISTS (
         SELECT 1 FROM events AS next WHERE next.dedupe = events.account || '|after:' || events.id))
       ORDER BY event_time DESC, id DESC LIMIT ?`,
    ).all(...values, limit);
  }
}
