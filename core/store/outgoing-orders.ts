import type { ChangedLevels } from "../../shared/changed-levels.ts";
import type { WaitingClick } from "../../shared/orders.ts";
import type { RemovedConditionals } from "../automation/records.ts";
import type { EaAutoRule, OpenRequest, Side, TradeRequest } from "../bridge/records.ts";
import { clientName, sourceOf } from "../call/call.ts";
import type { UnknownDeskOrders } from "../desks/older-copy.ts";
import type { AuditRecord } from "./audit.ts";
import { type AccountScope, addColumns, type Db, sql, tx } from "./db.ts";

/** What a press in the window is to close. */
interface ClosesUnderWay {
  tickets: readonly number[];
}

/** Several changes that go out one after another. */
interface OutgoingChanges {
  token: string;
  action: "grid_action" | "bulk";
  symbol: string;
  request: unknown;
}

/** What is noted of a new order as it leaves. */
interface LeavingOrder extends AuditRecord {
  token: string;
  /** Nobody else keeps a note of it, as the desks and conditional orders do. */
  lone?: boolean;
}

/** What is noted of a grid while its orders go out. */
export interface GridUnderWay {
  grid_id: number;
  /** Not noted by older versions, nor is the price of its first order. */
  side?: Side;
  price?: number;
  orders: number;
  /** The profit at which the expert is to close the whole grid. */
  basket?: number;
  /** How many the broker had when somebody looked: they may have been cancelled since. */
  seen?: number;
}

/**
 * A close, a cancel, or a change of levels or of an automatic stop that is on its way, and how to see later whether it was
 * done.
 */
export interface RequestUnderWay {
  /** Its preview's. */
  token: string;
  request: TradeRequest;
  /** For the close of one position: the lots that are to stay open, and those that it had. */
  stays?: number;
  held?: number;
  /** For a cancel: the lots that the order's position has once the rest of it has filled, too. */
  whole?: number;
  /** For the close of several: the lots that each had, by ticket. */
  heldEach?: Readonly<Record<number, number>>;
  changed?: ChangedLevels;
  /** For an automatic stop: the rule that the position had. */
  ruled?: Partial<EaAutoRule>;
}

/** What is noted of an entry with one order for each target while those go out. */
export interface BracketUnderWay {
  side: Side;
  comment: string;
  /** The broker's time before the first order left. */
  server_time: number;
  /** In the order of sending. */
  legs: { token: string; tp: number }[];
  /** Absent if none was wanted. */
  break_even?: { be_trigger: number; be_offset: number };
  /** An AI has sent it: what is still to be done for it, a pause of AIs holds, too. */
  by_ai?: boolean;
  /** Its orders wait for their price. A rule goes on positions, so its caller was to set it later. */
  waits: boolean;
}

/** What was confirmed and hasn't left yet, by what it does. `token`: its preview's. */
export type Unsent = { token: string } & (
  | { action: "open"; request: OpenRequest }
  | { action: "grid"; request: GridUnderWay }
  | { action: "change"; request: TradeRequest }
  | { action: "changes"; request: { grid_id?: number } }
);

/** What is noted of quick clicks that wait for their turn. */
export interface ClicksUnderWay {
  /** When the first of them had its turn (ms); absent once it is known that none of them became an order. */
  since?: number;
  clicks: readonly WaitingClick[];
}

/** That it may have been sent: among the events, and then in the window, too. In the end what became of it. */
type Heard = "event" | "notice" | "fate";

interface Outgoing<Request> {
  at: string;
  token: string;
  symbol: string;
  request: Request;
}

/** What is on its way to the broker or was when the program ended, until its user knows what became of it. */
export class OutgoingOrders {
  readonly #db: Db;
  readonly #scope: AccountScope;
  #isFinal = false;

  constructor(db: Db, scope: AccountScope) {
    this.#db = db;
    this.#scope = scope;
    // The orders that are on their way: each stands here until the log has its outcome. So does a whole grid, beside them.
    db.exec(`CREATE TABLE IF NOT EXISTS outgoing (
      at TEXT NOT NULL,
      token TEXT PRIMARY KEY,
      action TEXT NOT NULL,
      symbol TEXT,
      request TEXT NOT NULL,
      account TEXT,
      source TEXT
    )`);
    addColumns(db, "outgoing", { client: "TEXT", lone: "INTEGER", heard: "TEXT" });
  }

  /** Notes an order that is about to leave. A token that is noted again stands with its latest request. */
  note({ token, action, symbol, request, account, lone }: LeavingOrder): void {
    sql(
      this.#db,
      `INSERT OR REPLACE INTO outgoing (at, token, action, symbol, request, account, source, client, lone)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      new Date().toISOString(),
      token,
      action,
      symbol ?? null,
      JSON.stringify(request),
      account ?? this.#scope() ?? null,
      sourceOf() ?? null,
      clientName() ?? null,
      lone ? 1 : 0,
    );
  }

  /**
   * For the program's end, which cuts the lines to the terminals: what is on its way then stays noted, and the next start
   * tells what became of it, as after a kill.
   */
  keep(): void {
    this.#isFinal = true;
  }

  /** Whether nobody waits any longer for what is on its way. */
  get isFinal(): boolean {
    return this.#isFinal;
  }

  /** What was noted as about to leave has come to its end, and the log has the outcome of each of its orders. */
  arrived(token: string): void {
    if (this.#isFinal) return;
    sql(this.#db, "DELETE FROM outgoing WHERE token = ?").run(token);
  }

  /** The answer to a single order was lost: should the program end before its user knows more, the next start tells them. */
  lose(token: string | null | undefined): void {
    const text = "UPDATE outgoing SET action = 'lost' WHERE token = ? AND action = 'open' AND lone = 1";
    sql(this.#db, text).run(token ?? null);
  }

  dropLost(token: string): void {
    sql(this.#db, "DELETE FROM outgoing WHERE token = ? AND action = 'lost'").run(token);
  }

  /** It has left, or is about to, and the log doesn't have its outcome yet. */
  has(token: string): boolean {
    const text = "SELECT 1 FROM outgoing WHERE token = ? AND action NOT IN ('unsent', 'lost')";
    return sql(this.#db, text).get(token) !== undefined;
  }

  /** A new order of this symbol has left, or is about to, and the log doesn't have its outcome yet. */
  hasOpening(account: string, symbol: string): boolean {
    const text = "SELECT 1 FROM outgoing WHERE account = ? AND symbol = ? AND action = 'open'";
    return sql(this.#db, text).get(account, symbol) !== undefined;
  }

  /** What was confirmed and still waits for its turn, or did when the program ended. */
  unsent(account: string): Outgoing<Unsent>[] {
    return this.#bundles(account, ["unsent"]);
  }

  /** It waits no more. If it has left, its note is another one by now, and stays. */
  dropUnsent(token: string): void {
    if (this.#isFinal) return;
    sql(this.#db, "DELETE FROM outgoing WHERE token = ? AND action = 'unsent'").run(token);
  }

  /** The account's grids that are being sent, or were when the program ended. */
  grids(account: string): Outgoing<GridUnderWay>[] {
    return this.#bundles(account, ["grid"]);
  }

  noteSeen(token: string, orders: number): void {
    sql(this.#db, "UPDATE outgoing SET request = json_set(request, '$.seen', ?) WHERE token = ?").run(orders, token);
  }

  /** The same for entries with several targets. */
  brackets(account: string): Outgoing<BracketUnderWay>[] {
    return this.#bundles(account, ["bracket"]);
  }

  /** The parts of those, sent by now, whose positions are still to get their break-even rule. */
  lateRules(account: string): Outgoing<BracketUnderWay>[] {
    return this.#bundles(account, ["late_rules"]);
  }

  /** The single orders that were on their way when the program ended, until their user knows what became of them. */
  cutOrders(account: string): Outgoing<OpenRequest>[] {
    return this.#bundles(account, ["cut"]);
  }

  /** All of these together: whatever opens positions, and whose end its user may not know. */
  entries(account: string): Outgoing<GridUnderWay | BracketUnderWay | OpenRequest>[] {
    return this.#bundles(account, ["grid", "bracket", "cut"]);
  }

  /** What its user has heard of an entry that the program's end has cut short, while nobody could tell what became of it. */
  heard(token: string): Heard | null {
    return (
      sql<{ heard: Heard | null }>(this.#db, "SELECT heard FROM outgoing WHERE token = ?").get(token)?.heard ?? null
    );
  }

  noteHeard(token: string, heard: Heard): void {
    sql(this.#db, "UPDATE outgoing SET heard = ? WHERE token = ?").run(heard, token);
  }

  /** The bundles that close, cancel or change entries of this account, and are under way or were when the program ended. */
  changes(account: string): OutgoingChanges[] {
    return this.#bundles(account, ["grid_action", "bulk"]);
  }

  /** The closes that were pressed in the window and aren't through, or weren't when it or the program ended. */
  closes(account: string): Outgoing<ClosesUnderWay>[] {
    return this.#bundles(account, ["closes"]);
  }

  /** The single closes, cancels and changes that are on their way, or were when the program ended. */
  cutRequests(account: string): Outgoing<RequestUnderWay>[] {
    return this.#bundles(account, ["request"]);
  }

  /** The quick clicks that wait, or did when the program ended, until their user knows what became of them. */
  clicks(account: string): Outgoing<ClicksUnderWay>[] {
    return this.#bundles(account, ["clicks"]);
  }

  /** The conditional orders that were taken out of this account's expert, until their user has answered that. */
  removedConditionals(account: string): Outgoing<RemovedConditionals>[] {
    return this.#bundles(account, ["removed"]);
  }

  /** The orders of the desks that this data didn't know, until their user has answered that. */
  unknownDeskOrders(account: string): Outgoing<UnknownDeskOrders>[] {
    return this.#bundles(account, ["older"]);
  }

  #bundles<Bundle extends { request: unknown }>(account: string, actions: readonly string[]): Bundle[] {
    return sql<Omit<Bundle, "request"> & { request: string }>(
      this.#db,
      `SELECT at, token, action, symbol, request FROM outgoing
       WHERE account = ? AND action IN (SELECT value FROM json_each(?)) ORDER BY at`,
    )
      .all(account, JSON.stringify(actions))
      .map((row) => ({ ...row, request: JSON.parse(row.request) }) as unknown as Bundle);
  }

  /**
   * For a start: each order that was on its way when the program ended becomes a row "unknown", at the time at which it
   * left. A single one stays noted as cut; those of a grid or an entry are told with it. So does each close, cancel or change,
   * whose note stays as well.
   */
  giveUp(account: string): void {
    const cut = "SELECT 1 FROM outgoing WHERE account = ? AND action IN ('open', 'lost', 'request')";
    if (!sql(this.#db, cut).get(account)) return;
    const detail = JSON.stringify({ error: "the program ended before the outcome of this order was written down" });
    tx(this.#db, () => {
      sql(
        this.#db,
        `INSERT INTO audit (at, outcome, token, action, symbol, request, detail, account, source, client)
         SELECT at, 'unknown', token, action, symbol, request, ?, account, source, client FROM outgoing
         WHERE account = ? AND action = 'open' ORDER BY at`,
      ).run(detail, account);
      sql(
        this.#db,
        `INSERT INTO audit (at, outcome, token, action, symbol, request, detail, account, source, client)
         SELECT at, 'unknown', request ->> 'token', request -> 'request' ->> 'action', symbol, request -> 'request',
           json_patch(?, json_object('held', request -> 'held', 'changed', request -> 'changed')), account, source, client FROM outgoing
         WHERE account = ? AND action = 'request' AND NOT EXISTS (
           SELECT 1 FROM audit WHERE audit.token = outgoing.request ->> 'token' AND outcome != 'previewed') ORDER BY at`,
      ).run(detail, account);
      sql(
        this.#db,
        // An older version didn't note whether an order is a single one: a seat's and a conditional one aren't.
        `UPDATE outgoing SET action = 'cut' WHERE account = ? AND action IN ('open', 'lost')
         AND coalesce(lone, coalesce(source, '') NOT LIKE '%:%' AND request ->> 'comment' IS NOT 'zuv-cond')
         AND NOT EXISTS (SELECT 1 FROM outgoing AS whole WHERE whole.account = ? AND whole.action IN ('grid', 'bracket'))`,
      ).run(account, account);
      sql(this.#db, "DELETE FROM outgoing WHERE account = ? AND action IN ('open', 'lost')").run(account);
    });
  }
}
