import type { Reason } from "../../shared/refusals/wording.ts";
import type { DroppedOrder } from "../../shared/status.ts";
import type { PendingOrder } from "../bridge/records.ts";
import { type Db, openDb, sql } from "./db.ts";

type Fields = "ticket" | "symbol" | "type" | "volume" | "price_open" | "time_expiration" | "comment";

export interface WaitingOrder extends Pick<PendingOrder, Fields> {
  /** The broker's time when it was first seen at this price. */
  since: number;
  /** What it was before a part of it filled, and since when that was known. */
  whole?: { volume: number; since: number };
}

/** What waited for its price or its condition until somebody cancelled it, or waits again: no event tells of that. */
export interface CancelledOrder {
  symbol: string;
  why: Reason;
  at: string;
  /** The number of a conditional order. */
  conditional?: number;
  /** The AI (`lastingName`) that has done it. */
  by?: string;
}

interface OrderRow {
  account: string;
  data: string;
}

/**
 * The program's orders that wait at the brokers, as they were last seen, and those that a broker has dropped. An expert
 * doesn't tell that an order is gone.
 */
export class WaitingOrders {
  readonly #db: Db;
  readonly #cancelled = new Map<string, readonly CancelledOrder[]>();

  constructor(file: string) {
    this.#db = openDb(file);
    this.#db.exec(`CREATE TABLE IF NOT EXISTS waiting_orders (
      account TEXT NOT NULL,
      ticket INTEGER NOT NULL,
      data TEXT NOT NULL,
      state TEXT NOT NULL CHECK (state IN ('waiting', 'dropped', 'told')),
      PRIMARY KEY (account, ticket)
    )`);
  }

  keep(account: string, order: WaitingOrder, state: "waiting" | "dropped" = "waiting"): void {
    sql(this.#db, "INSERT OR REPLACE INTO waiting_orders (account, ticket, data, state) VALUES (?, ?, ?, ?)").run(
      account,
      order.ticket,
      JSON.stringify(order),
      state,
    );
  }

  forget(account: string, ticket: number): void {
    sql(this.#db, "DELETE FROM waiting_orders WHERE account = ? AND ticket = ?").run(account, ticket);
  }

  noteCancelled(account: string, order: Omit<CancelledOrder, "at">): void {
    this.#cancelled.set(account, [...this.cancelled(account), { ...order, at: new Date().toISOString() }]);
  }

  /** Since the program's start, the oldest first. */
  cancelled(account: string): readonly CancelledOrder[] {
    return this.#cancelled.get(account) ?? [];
  }

  waiting(account: string): WaitingOrder[] {
    return this.#read("account = ? AND state = 'waiting'", account).map(({ order }) => order);
  }

  dropped(account: string): WaitingOrder[] {
    return this.#read("account = ? AND state != 'waiting'", account).map(({ order }) => order);
  }

  /** Those of every account that were dropped, and whose user hasn't taken note of it. */
  untold(): DroppedOrder[] {
    return this.#read("state = 'dropped'").map(({ account, order }) => {
      const { ticket, symbol, type, volume, price_open: price } = order;
      return { account, ticket, symbol, type, volume, price };
    });
  }

  told(tickets: readonly number[]): void {
    sql(
      this.#db,
      "UPDATE waiting_orders SET state = 'told' WHERE state = 'dropped' AND ticket IN (SELECT value FROM json_each(?))",
    ).run(JSON.stringify(tickets));
  }

  #read(where: string, ...values: string[]): { account: string; order: WaitingOrder }[] {
    return sql<OrderRow>(this.#db, `SELECT account, data FROM waiting_orders WHERE ${where} ORDER BY ticket`)
      .all(...values)
      .map(({ account, data }) => ({ account, order: JSON.parse(data) }));
  }
}
