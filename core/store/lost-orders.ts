import type { OpenRequest, TradeReply } from "../bridge/records.ts";
import type { AuditEntry, AuditOutcome } from "./audit.ts";
import { addColumns, type Db, sql } from "./db.ts";

/** The rows of new orders whose answers were lost. */
export const LOST = "action = 'open' AND outcome = 'unknown'";

/** A new order whose answer was lost, or hasn't come yet. */
export interface UnansweredOrder {
  /** Its answer won't come any more. */
  isLost: boolean;
  /** When it left, or its answer was given up. */
  at: string;
  leftAt: string;
  token: string;
  symbol: string;
  request: OpenRequest;
  /** The entry with several targets that it is a part of. */
  bracket: string | null;
}

/** A close whose answer was lost, with what its position held before. */
export interface LostClose {
  token: string;
  ticket: number;
  volume: number;
  held: number;
}

/** How much of an order was filled, and at which price. */
export type Fill = Pick<TradeReply, "deal" | "fill_price" | "filled_volume">;

type OnFound = (order: UnansweredOrder, account: string, ticket: number) => void;

/** The orders whose answers were lost: what became of them, and whether their user knows. */
export class LostOrders {
  readonly #db: Db;
  readonly #onFound: OnFound;

  /** `onFound` hears of each that the broker has taken after all. */
  constructor(db: Db, onFound: OnFound) {
    this.#db = db;
    this.#onFound = onFound;
    // The orders whose answers were lost, once they were seen at the broker.
    db.exec(`CREATE TABLE IF NOT EXISTS found_orders (
      token TEXT PRIMARY KEY,
      account TEXT NOT NULL,
      bracket TEXT,
      ticket INTEGER NOT NULL
    )`);
    addColumns(db, "found_orders", { untold: "INTEGER", fill: "TEXT" });
    // Those of them, found or not, of which their user knows.
    db.exec("CREATE TABLE IF NOT EXISTS told_orders (token TEXT PRIMARY KEY, account TEXT NOT NULL)");
  }

  /** The account's new orders that no answer has told of, without those that were found since. */
  unanswered(account: string): UnansweredOrder[] {
    type Row = Omit<UnansweredOrder, "request" | "isLost">;
    return sql<Row & { request: string; isLost: number }>(
      this.#db,
      `SELECT isLost, at, leftAt, token, symbol, request,
         (SELECT json_extract(asked.detail, '$.bracket') FROM audit AS asked
          WHERE asked.token = sent.token AND asked.outcome = 'previewed') AS bracket
       FROM (SELECT 1 AS isLost, at, coalesce(detail ->> 'left_at', at) AS leftAt, token, symbol, request
         FROM audit WHERE account = ? AND ${LOST}
         UNION ALL SELECT 0, at, at, token, symbol, request FROM outgoing
         WHERE account = ? AND action = 'open') AS sent
       WHERE token NOT IN (SELECT token FROM found_orders)`,
    )
      .all(account, account)
      .map(({ isLost, request, ...row }) => ({
        ...row,
        isLost: isLost === 1,
        request: JSON.parse(request),
      }));
  }

  /** Whether it is known by now that this order, whose answer was lost, never came to the broker. */
  neverCame(token: string): boolean {
    const text = "SELECT outcome FROM audit WHERE token = ? AND outcome != 'rejected' ORDER BY id DESC LIMIT 1";
    return sql<{ outcome: AuditOutcome }>(this.#db, text).get(token)?.outcome === "failed";
  }

  /** What has this ticket at the broker is that order. */
  noteFound(account: string, order: UnansweredOrder, ticket: number): void {
    const { token, bracket } = order;
    sql(
      this.#db,
      "INSERT OR REPLACE INTO found_orders (token, account, bracket, ticket, untold) VALUES (?, ?, ?, ?, 1)",
    ).run(token, account, bracket, ticket);
    this.#onFound(order, account, ticket);
  }

  /** Notes what its answer would have told of the order that was found with this ticket; its token, if there is one. */
  noteFill(account: string, ticket: number, fill: Fill): string | undefined {
    const text = "UPDATE found_orders SET fill = ? WHERE account = ? AND ticket = ? RETURNING token";
    return sql<{ token: string }>(this.#db, text).get(JSON.stringify(fill), account, ticket)?.token;
  }

  fillOf(token: string): Fill | undefined {
    const row = sql<{ fill: string | null }>(this.#db, "SELECT fill FROM found_orders WHERE token = ?").get(token);
    return row?.fill ? JSON.parse(row.fill) : undefined;
  }

  /** The tickets that were found after a lost answer, and that nobody has taken yet with `takeUntold`. */
  untold(account: string): number[] {
    return sql<{ ticket: number }>(this.#db, "SELECT ticket FROM found_orders WHERE account = ? AND untold = 1")
      .all(account)
      .map(({ ticket }) => ticket);
  }

  /** Those of these tickets that were found after a lost answer, and that nobody has asked for here before. */
  takeUntold(account: string, tickets: readonly number[]): number[] {
    return sql<{ ticket: number }>(
      this.#db,
      `UPDATE found_orders SET untold = NULL
       WHERE account = ? AND untold = 1 AND ticket IN (SELECT value FROM json_each(?)) RETURNING ticket`,
    )
      .all(account, JSON.stringify(tickets))
      .map(({ ticket }) => ticket);
  }

  /** The user knows of these lost orders. */
  noteTold(account: string, tokens: readonly string[]): void {
    const text = "INSERT OR IGNORE INTO told_orders (token, account) SELECT value, ? FROM json_each(?)";
    sql(this.#db, text).run(account, JSON.stringify(tokens));
  }

  /** The tokens of the lost orders of which the user knows. */
  told(account: string): Set<string> {
    const rows = sql<{ token: string }>(this.#db, "SELECT token FROM told_orders WHERE account = ?").all(account);
    return new Set(rows.map(({ token }) => token));
  }

  /**
   * The orders of an AI client (`lastingName`) whose answers were lost within the last `ms`, also where its user sent them.
   * Without new orders that never came to the broker, and whatever else it is known of by now whether it was done.
   */
  by(
    client: string | undefined,
    account: string,
    ms: number,
  ): Pick<AuditEntry, "at" | "token" | "symbol" | "request">[] {
    const since = new Date(Date.now() - ms).toISOString();
    return sql<Pick<AuditEntry, "at" | "token" | "symbol"> & { request: string }>(
      this.#db,
      `SELECT at, token, symbol, request FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       AS lost WHERE outcome = 'unknown' AND at > ? AND EXISTS (SELECT 1 FROM audit AS asked
         WHERE (asked.id = lost.id OR asked.token = lost.token) AND asked.source || coalesce(':' || asked.client, '') = ?)
       AND NOT EXISTS (SELECT 1 FROM audit AS ended WHERE ended.token = lost.token AND (ended.outcome = 'failed'
         OR (ended.outcome = 'executed' AND ended.action != 'open' AND ended.id > lost.id)))`,
    )
      .all(account, since, client ?? "")
      .map((row) => ({ ...row, request: JSON.parse(row.request) }));
  }

  /** The closes whose answers were lost within the last `ms`, with what their positions held before; the latest last. */
  closes(account: string, ms: number): LostClose[] {
    return sql<LostClose>(
      this.#db,
      `SELECT token, request ->> 'ticket' AS ticket, request ->> 'volume' AS volume, detail ->> 'held' AS held
       FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000) AS lost
       WHERE action = 'close' AND outcome = 'unknown' AND at > ? AND volume IS NOT NULL AND held IS NOT NULL
       AND NOT EXISTS (SELECT 1 FROM audit WHERE audit.token = lost.token AND outcome = 'failed') ORDER BY id`,
    ).all(account, new Date(Date.now() - ms).toISOString());
  }
}
