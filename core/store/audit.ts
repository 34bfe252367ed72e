import { AsyncResource } from "node:async_hooks";
import type { ChangedLevels } from "../../shared/changed-levels.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RemovedConditionals } from "../automation/records.ts";
import type { AlertKind, EaAlert, OpenRequest, Side, TradeReply, TradeRequest } from "../bridge/records.ts";
import { clientName, sourceOf } from "../call/call.ts";
import type { MissingLevels } from "../risk/missing-levels.ts";
import {
  type AccountRef,
  type AccountScope,
  addAccountColumn,
  addColumns,
  claimLegacyRows,
  closeDb,
  type Db,
  openDb,
  sql,
  tx,
} from "./db.ts";

export type AuditOutcome =
  /** Passed the checks; a confirm token was issued. */
  | "previewed"
  | "rejected"
  /** Sent, and taken by the broker. */
  | "executed"
  | "dry_run"
  | "failed"
  /** The link was lost after the order had left: nobody knows whether it was executed. */
  | "unknown";

const OPENED: ReadonlySet<AuditOutcome> = new Set(["executed", "unknown", "dry_run"]);
/** How an order that left can end. */
const ENDED: ReadonlySet<AuditOutcome> = new Set(["executed", "failed", "unknown"]);

/** How the tokens of the conditional orders begin that the expert keeps. */
const CONDITIONAL = "cond-";
export const conditionalToken = (id: number): string => `${CONDITIONAL}${id}`;

/** The rows of new orders that the broker has taken. */
const TAKEN = "action = 'open' AND outcome = 'executed'";

/** The rows of whatever the broker has taken, or may have. */
const LEFT = "outcome IN ('executed', 'unknown')";

/** Those of stop-limit orders. */
const STOP_LIMIT = `${TAKEN} AND json_extract(request, '$.stoplimit') IS NOT NULL`;

/** Those of parts of one entry with several targets. */
const OF_BRACKET = `${TAKEN} AND json_extract(detail, '$.bracket') IS NOT NULL`;

/** A terminal that can't be read at once is asked for this long. */
const LOOKING_MS = 30_000;

/** The rows of new orders whose answers were lost. */
const LOST = "action = 'open' AND outcome = 'unknown'";

/** Those of changes to a position's stop and target, or to a waiting order. */
const CHANGED = "action IN ('modify', 'modify_order') AND outcome = 'executed'";

const COLUMNS = "id, at, outcome, token, action, symbol, request, detail, account, source, client";

export interface AuditEntry {
  id: number;
  at: string;
  outcome: AuditOutcome;
  token: string | null;
  action: string;
  symbol: string | null;
  request: unknown;
  detail: unknown;
  account: string | null;
  source: string | null;
  /** What an outside client calls itself: several may work at once. */
  client: string | null;
}

export interface AuditRecord {
  token?: string | null;
  action: string;
  symbol?: string | null;
  request: unknown;
  detail?: unknown;
  account?: string | null;
  /** When it happened (ms), if that was long before the program learns of it. */
  at?: number;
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
}

/** A close, a cancel or a change of levels that is on its way, and how to see later whether it was done. */
export interface RequestUnderWay {
  /** Its preview's. */
  token: string;
  request: TradeRequest;
  /** For the close of one position: the lots that are to stay open, and those that it had. */
  stays?: number;
  held?: number;
  changed?: ChangedLevels;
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
  /** Its orders wait for their price. A rule goes on positions, so its caller was to set it later. */
  waits: boolean;
}

/** The expert has lost the rule, and whether its user knows. Another version of it may still have the rule stored. */
type Gone = "untold" | "told";

/** What the expert was given to watch by itself. */
export type ExpertRule =
  /** A position's stop; the id is its ticket. */
  | {
      action: "auto";
      id: number;
      be_trigger?: number;
      be_offset?: number;
      trail?: number;
      /**
       * Where the stop couldn't be moved on, and where it belonged. Its user has been told. `isOwed`: the price was there before
       * the expert had the rule, so the program moves the stop.
       */
      stuck?: { sl: number; to: number; isOwed?: true };
      /** It is being taken back, or that had no answer. */
      removing?: true;
      /** It is being set, or that had no answer, and nobody has seen yet whether the expert has it. */
      setting?: true;
      gone?: Gone;
      /** When its account lost the expert that had it, which is on another account or was: it may have dropped it there. */
      strayed?: string;
    }
  /** The profit of a whole grid; the id is the grid's. */
  | {
      action: "basket";
      id: number;
      target?: number;
      /** The expert never got it, or may not have. */
      unset?: true | "unsure";
      gone?: Gone;
      /** The profit was there already when it was to get it again: it does once that is below the target. */
      passed?: true;
      strayed?: string;
    }
  | AlertRule;

/** A symbol's price, or a figure of the account. */
interface AlertRule {
  action: "alert";
  id: number;
  kind: AlertKind;
  threshold: number;
  symbol?: string;
  /** The AI that set it. */
  by?: string;
  /** It wasn't set here, but found in the expert, as when another copy of the program has set it. */
  found?: true;
  /** It was taken out of the expert, whose terminal was on another account, and is set again with its own. */
  out?: true;
}

/** An expert as it was last heard. Its terminal may log in to another account, and takes it along. */
export interface KnownExpert {
  account: string;
  /** What it keeps, with the account for which each was set. */
  alerts: (Pick<EaAlert, "id" | "kind" | "threshold" | "symbol"> & { account: string })[];
}

export type GuardingRule = Exclude<ExpertRule, AlertRule>;

type AutoRequest = Extract<TradeRequest, { action: "auto" }>;

const isGone = (rule: ExpertRule): rule is GuardingRule => rule.action !== "alert" && rule.gone !== undefined;

interface Outgoing<Request> {
  at: string;
  token: string;
  symbol: string;
  request: Request;
}

/** A new order whose answer was lost, or hasn't come yet. */
export interface UnansweredOrder {
  /** Its answer won't come any more. */
  isLost: boolean;
  /** Its user has just confirmed it, and waits for the answer. */
  isAwaited: boolean;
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
  ticket: number;
  volume: number;
  held: number;
}

interface OpenedOrder {
  at: number;
  simulated: boolean;
  /** The request of an order whose answer was lost, and its preview's token. */
  lost?: OpenRequest & { token: string };
}

/** Every preview, refusal and order, with who asked for it. Rows are only ever added. */
export class AuditLog {
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #since = Date.now();
  readonly #late = new Set<() => void>();

  constructor(file: string, scope: AccountScope) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#db.exec(`CREATE TABLE IF NOT EXISTS audit (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      at TEXT NOT NULL,
      outcome TEXT NOT NULL,
      token TEXT,
      action TEXT NOT NULL,
      symbol TEXT,
      request TEXT NOT NULL,
      detail TEXT NOT NULL
    )`);
    addAccountColumn(this.#db, "audit");
    addColumns(this.#db, "audit", { source: "TEXT", client: "TEXT" });
    this.#db.exec("CREATE INDEX IF NOT EXISTS audit_token ON audit (token)");
    // Few of a million rows: a position's changes are asked for every few seconds.
    this.#db.exec(`DROP INDEX IF EXISTS audit_moved_levels;
      CREATE INDEX IF NOT EXISTS audit_changes ON audit (json_extract(request, '$.ticket')) WHERE ${CHANGED}`);
    // Stop-limit orders are few, and asked for with every reading of the pending ones.
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_stop_limit ON audit (account, json_extract(detail, '$.order'))
      WHERE ${STOP_LIMIT}`);
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_bracket
      ON audit (account, json_extract(detail, '$.bracket'), json_extract(detail, '$.order')) WHERE ${OF_BRACKET}`);
    this.#db.exec(
      `CREATE INDEX IF NOT EXISTS audit_taken ON audit (account, json_extract(detail, '$.order')) WHERE ${TAKEN}`,
    );
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_left ON audit (account) WHERE ${LEFT}`);
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_lost ON audit (account) WHERE ${LOST}`);
    // The orders whose answers were lost, once they were seen at the broker.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS found_orders (
      token TEXT PRIMARY KEY,
      account TEXT NOT NULL,
      bracket TEXT,
      ticket INTEGER NOT NULL
    )`);
    addColumns(this.#db, "found_orders", { untold: "INTEGER" });
    // Those of them, found or not, of which their user knows.
    this.#db.exec("CREATE TABLE IF NOT EXISTS told_orders (token TEXT PRIMARY KEY, account TEXT NOT NULL)");
    // The orders that are on their way: each stands here until the log has its outcome. So does a whole grid, beside them.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS outgoing (
      at TEXT NOT NULL,
      token TEXT PRIMARY KEY,
      action TEXT NOT NULL,
      symbol TEXT,
      request TEXT NOT NULL,
      account TEXT,
      source TEXT
    )`);
    addColumns(this.#db, "outgoing", { client: "TEXT", lone: "INTEGER" });
    // Positions that were to open with a stop or a target, until somebody has seen whether they have.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS unseen_levels (
      at INTEGER NOT NULL,
      account TEXT NOT NULL,
      ticket INTEGER NOT NULL,
      PRIMARY KEY (account, ticket)
    )`);
    // The stops and targets that a broker has left out, until the program has set them.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS missing_levels (
      account TEXT NOT NULL,
      ticket INTEGER NOT NULL,
      symbol TEXT NOT NULL,
      sl REAL NOT NULL,
      tp REAL NOT NULL,
      PRIMARY KEY (account, ticket)
    )`);
    // The grids whose target was reached while they were being sent, until nothing of them is left.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS reached_grids (
      account TEXT NOT NULL,
      id INTEGER NOT NULL,
      at INTEGER NOT NULL,
      PRIMARY KEY (account, id)
    )`);
    // What a look at the positions of a confirmed preview has found: by then the log has its row.
    this.#db.exec("CREATE TABLE IF NOT EXISTS found_trouble (token TEXT PRIMARY KEY, why TEXT NOT NULL)");
    // What the expert watches, as it was last told to.
    this.#db.exec(`CREATE TABLE IF NOT EXISTS expert_rules (
      account TEXT NOT NULL,
      action TEXT NOT NULL,
      id INTEGER NOT NULL,
      rule TEXT NOT NULL,
      PRIMARY KEY (account, action, id)
    )`);
    this.#db.exec("CREATE TABLE IF NOT EXISTS experts (expert TEXT PRIMARY KEY, known TEXT NOT NULL)");
  }

  record(outcome: AuditOutcome, entry: AuditRecord): void {
    if (!ENDED.has(outcome)) {
      this.#insert(outcome, entry);
      return;
    }
    tx(this.#db, () => {
      this.#insert(outcome, entry);
      sql(this.#db, "DELETE FROM outgoing WHERE token = ?").run(entry.token ?? null);
      // Whoever overlooks that a grid's target wasn't set counts on it: once the terminal is back without it, they are told.
      const isSet = outcome === "executed";
      if (isSet) {
        this.#noteExpertRule(entry);
        this.#noteUnseen(entry);
      } else if (entry.action === "basket") this.#noteExpertRule(entry, outcome === "unknown" ? "unsure" : true);
    });
  }

  /** For what no other record tells: if it can't be written now, `catchUp` does it later. */
  recordSoon(outcome: AuditOutcome, entry: AuditRecord): void {
    const at = entry.at ?? Date.now();
    const write = AsyncResource.bind(() => this.record(outcome, { ...entry, at }));
    try {
      write();
    } catch (error) {
      this.#late.add(write);
      throw error;
    }
  }

  /** Fails while it still can't be written. */
  catchUp(): void {
    for (const write of this.#late) {
      write();
      this.#late.delete(write);
    }
  }

  #noteUnseen({ action, request, detail, account = this.#scope() }: AuditRecord): void {
    const { sl, tp } = request as Pick<OpenRequest, "sl" | "tp">;
    const { order, deal } = (detail ?? {}) as Pick<TradeReply, "order" | "deal">;
    if (!account || action !== "open" || !order || !deal || !(sl || tp)) return;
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
    return sql<{ ticket: number }>(this.#db, "SELECT ticket FROM unseen_levels WHERE account = ? AND at < ?")
      .all(account, before)
      .map(({ ticket }) => ticket);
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

  dropMissing(account: string, ticket: number): void {
    sql(this.#db, "DELETE FROM missing_levels WHERE account = ? AND ticket = ?").run(account, ticket);
  }

  /** The grids of which nothing may stay, and since when. */
  reachedGrids(account: string): { id: number; at: number }[] {
    return sql<{ id: number; at: number }>(this.#db, "SELECT id, at FROM reached_grids WHERE account = ?").all(account);
  }

  keepReached(account: string, id: number, at: number): void {
    sql(this.#db, "INSERT OR REPLACE INTO reached_grids (account, id, at) VALUES (?, ?, ?)").run(account, id, at);
  }

  dropReached(account: string, id: number): void {
    sql(this.#db, "DELETE FROM reached_grids WHERE account = ? AND id = ?").run(account, id);
  }

  #noteExpertRule({ request, account = this.#scope() }: AuditRecord, unset?: true | "unsure"): void {
    const rule = request as TradeRequest;
    if (!account || (rule.action !== "auto" && rule.action !== "basket")) return;
    const id = rule.action === "auto" ? rule.ticket : rule.id;
    if (rule.action === "auto" && !rule.be_trigger && !rule.trail) this.dropExpertRule(account, { ...rule, id });
    else this.keepExpertRule(account, { ...rule, id, ...(unset && { unset }) });
  }

  keepExpertRule(account: string, rule: ExpertRule): void {
    sql(this.#db, "INSERT OR REPLACE INTO expert_rules (account, action, id, rule) VALUES (?, ?, ?, ?)").run(
      account,
      rule.action,
      rule.id,
      JSON.stringify(rule),
    );
  }

  noteRemoval(account: string, ticket: number, removing?: true): void {
    const rule = this.expertRules(account).find(({ action, id }) => action === "auto" && id === ticket);
    if (rule?.action === "auto") this.keepExpertRule(account, { ...rule, removing });
  }

  /** Without `setting`, it was refused. */
  noteSetting(account: string, { ticket: id, ...rule }: AutoRequest, setting?: true): void {
    const known = this.#expertRules(account).find((one) => one.action === "auto" && one.id === id);
    if (!known && setting) this.keepExpertRule(account, { ...rule, id, setting });
    else if (known?.action === "auto" && known.setting && !setting) this.dropExpertRule(account, known);
  }

  /** What the account's expert was given to watch, as far as nobody has taken it back, and it hasn't lost it. */
  expertRules(account: string): ExpertRule[] {
    return this.#expertRules(account).filter((rule) => !isGone(rule));
  }

  /** What it has lost while it was needed. */
  goneExpertRules(account: string): GuardingRule[] {
    return this.#expertRules(account).filter(isGone);
  }

  knownExpert(expert: string): KnownExpert | undefined {
    const row = sql<{ known: string }>(this.#db, "SELECT known FROM experts WHERE expert = ?").get(expert);
    return row && JSON.parse(row.known);
  }

  keepExpert(expert: string, known: KnownExpert): void {
    sql(this.#db, "INSERT OR REPLACE INTO experts (expert, known) VALUES (?, ?)").run(expert, JSON.stringify(known));
  }

  /** The alerts of this number, on whichever account: each expert numbers its own. */
  alertRules(id: number): { account: string; rule: AlertRule }[] {
    return sql<{ account: string; rule: string }>(
      this.#db,
      "SELECT account, rule FROM expert_rules WHERE action = 'alert' AND id = ?",
    )
      .all(id)
      .map(({ account, rule }) => ({ account, rule: JSON.parse(rule) }));
  }

  #expertRules(account: string): ExpertRule[] {
    return sql<{ rule: string }>(this.#db, "SELECT rule FROM expert_rules WHERE account = ?")
      .all(account)
      .map(({ rule }) => JSON.parse(rule));
  }

  dropExpertRule(account: string, { action, id }: Pick<ExpertRule, "action" | "id">): void {
    sql(this.#db, "DELETE FROM expert_rules WHERE account = ? AND action = ? AND id = ?").run(account, action, id);
  }

  /** Notes an order that is about to leave. A token that is noted again stands with its latest request. */
  outgoing({ token, action, symbol, request, account, lone }: LeavingOrder): void {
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

  /** What was noted as about to leave has come to its end, and the log has the outcome of each of its orders. */
  arrived(token: string): void {
    sql(this.#db, "DELETE FROM outgoing WHERE token = ?").run(token);
  }

  /** The account's grids that are being sent, or were when the program ended. */
  grids(account: string): Outgoing<GridUnderWay>[] {
    return this.#bundles(account, ["grid"]);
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
  entries(account: string): Outgoing<{ side?: Side }>[] {
    return this.#bundles(account, ["grid", "bracket", "cut"]);
  }

  /** The bundles that close, cancel or change entries of this account, and are under way or were when the program ended. */
  changes(account: string): OutgoingChanges[] {
    return this.#bundles(account, ["grid_action", "bulk"]);
  }

  /** The single closes, cancels and changes that are on their way, or were when the program ended. */
  cutRequests(account: string): Outgoing<RequestUnderWay>[] {
    return this.#bundles(account, ["request"]);
  }

  /** The conditional orders that were taken out of this account's expert, until their user has answered that. */
  removedConditionals(account: string): Outgoing<RemovedConditionals>[] {
    return this.#bundles(account, ["removed"]);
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
  endOutgoing(account: string): void {
    const cut = "SELECT 1 FROM outgoing WHERE account = ? AND action IN ('open', 'request')";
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
           json_patch(?, json_object('held', request -> 'held')), account, source, client FROM outgoing
         WHERE account = ? AND action = 'request' AND NOT EXISTS (
           SELECT 1 FROM audit WHERE audit.token = outgoing.request ->> 'token' AND outcome != 'previewed') ORDER BY at`,
      ).run(detail, account);
      sql(
        this.#db,
        // An older version didn't note whether an order is a single one: a seat's and a conditional one aren't.
        `UPDATE outgoing SET action = 'cut' WHERE account = ? AND action = 'open'
         AND coalesce(lone, coalesce(source, '') NOT LIKE '%:%' AND request ->> 'comment' IS NOT 'zuv-cond')
         AND NOT EXISTS (SELECT 1 FROM outgoing AS whole WHERE whole.account = ? AND whole.action IN ('grid', 'bracket'))`,
      ).run(account, account);
      sql(this.#db, "DELETE FROM outgoing WHERE account = ? AND action = 'open'").run(account);
    });
  }

  #insert(outcome: AuditOutcome, entry: AuditRecord): void {
    sql(
      this.#db,
      `INSERT INTO audit (at, outcome, token, action, symbol, request, detail, account, source, client)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ).run(
      new Date(entry.at ?? Date.now()).toISOString(),
      outcome,
      entry.token ?? null,
      entry.action,
      entry.symbol ?? null,
      JSON.stringify(entry.request ?? null),
      JSON.stringify(entry.detail ?? null),
      entry.account ?? this.#scope() ?? null,
      sourceOf() ?? null,
      clientName() ?? null,
    );
  }

  /** Newest first; of every account when there is none. */
  recent(limit = 20, account: AccountRef = this.#scope()): AuditEntry[] {
    const rows = account
      ? sql<AuditRow>(this.#db, `SELECT ${COLUMNS} FROM audit WHERE account = ? ORDER BY id DESC LIMIT ?`).all(
          account,
          limit,
        )
      : sql<AuditRow>(this.#db, `SELECT ${COLUMNS} FROM audit ORDER BY id DESC LIMIT ?`).all(limit);
    return rows.map(entryOf);
  }

  /** How many of the account's entries before this one went to the broker, whether or not their answers came. */
  sentBefore(id: number): number {
    const text = `SELECT COUNT(*) AS count FROM audit WHERE account = ? AND id < ? AND ${LEFT}`;
    return sql<{ count: number }>(this.#db, text).get(this.#scope() ?? null, id)?.count ?? 0;
  }

  /**
   * What AI callers and desks asked for from `since` on and before `until`, and what the user answered to it, which has
   * no source; newest first.
   */
  byAi(account: string, since: Date, until: Date, limit: number): AuditEntry[] {
    return sql<AuditRow>(
      this.#db,
      `SELECT ${COLUMNS} FROM audit WHERE account = ? AND at >= ? AND at < ? AND (source IS NOT NULL OR
         EXISTS (SELECT 1 FROM audit AS asked WHERE asked.token = audit.token AND asked.source IS NOT NULL))
       ORDER BY at DESC, id DESC LIMIT ?`,
    )
      .all(account, since.toISOString(), until.toISOString(), limit)
      .map(entryOf);
  }

  /** What became of one preview, in the order in which it was written. */
  of(token: string): AuditEntry[] {
    return sql<AuditRow>(this.#db, `SELECT ${COLUMNS} FROM audit WHERE token = ? ORDER BY id`).all(token).map(entryOf);
  }

  /** Their user is told at once; whoever reads later what became of the preview must hear it, too. */
  foundTrouble(token: string, why: readonly Reason[]): void {
    sql(this.#db, "INSERT OR REPLACE INTO found_trouble (token, why) VALUES (?, ?)").run(token, JSON.stringify(why));
  }

  troubleOf(token: string): readonly Reason[] {
    const row = sql<{ why: string }>(this.#db, "SELECT why FROM found_trouble WHERE token = ?").get(token);
    return row ? JSON.parse(row.why) : [];
  }

  /** It has left, or is about to, and the log doesn't have its outcome yet. */
  isOutgoing(token: string): boolean {
    return sql(this.#db, "SELECT 1 FROM outgoing WHERE token = ?").get(token) !== undefined;
  }

  /** The account's new orders that went out, or were validated in DRY_RUN, within the last `ms`; the latest first. */
  opened(account: string, ms: number): OpenedOrder[] {
    const since = new Date(Date.now() - ms).toISOString();
    // While the disk is too full to move an order into the log, it stands only here.
    const orders: OpenedOrder[] = sql<{ at: string; token: string; request: string }>(
      this.#db,
      "SELECT at, token, request FROM outgoing WHERE account = ? AND action = 'open' AND at > ? ORDER BY at DESC",
    )
      .all(account, since)
      .map(({ at, token, request }) => ({
        at: Date.parse(at),
        simulated: false,
        lost: { ...JSON.parse(request), token },
      }));
    // Only as far back as asked: the log may hold a million rows.
    const rows = sql<AuditRow>(
      this.#db,
      "SELECT at, outcome, token, action, request FROM audit WHERE account = ? ORDER BY id DESC",
    ).iterate(account);
    for (const { at, outcome, token, action, request } of rows) {
      // An order whose answer was lost, or that the expert sent by itself, may be logged only at the next start, so that
      // the rows behind it can be newer: read on.
      if (at <= since && (outcome === "unknown" || token?.startsWith(CONDITIONAL))) continue;
      if (at <= since) break;
      if (action !== "open" || !OPENED.has(outcome)) continue;
      const lost = outcome === "unknown" && { lost: { ...JSON.parse(request), token } };
      orders.push({ at: Date.parse(at), simulated: outcome === "dry_run", ...lost });
    }
    return orders;
  }

  /**
   * The orders of an AI client (`lastingName`) whose answers were lost within the last `ms`, also where its user sent them.
   * Without new orders that never came to the broker, as is known by now.
   */
  lostBy(
    client: string | undefined,
    account: string,
    ms: number,
  ): Pick<AuditEntry, "at" | "token" | "symbol" | "request">[] {
    const since = new Date(Date.now() - ms).toISOString();
    return sql<Pick<AuditRow, "at" | "token" | "symbol" | "request">>(
      this.#db,
      `SELECT at, token, symbol, request FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       AS lost WHERE outcome = 'unknown' AND at > ? AND EXISTS (SELECT 1 FROM audit AS asked
         WHERE (asked.id = lost.id OR asked.token = lost.token) AND asked.source || coalesce(':' || asked.client, '') = ?)
       AND NOT EXISTS (SELECT 1 FROM audit AS ended
         WHERE ended.token = lost.token AND ended.action = 'open' AND ended.outcome = 'failed')`,
    )
      .all(account, since, client ?? "")
      .map((row) => ({ ...row, request: JSON.parse(row.request) }));
  }

  /** The closes whose answers were lost within the last `ms`, with what their positions held before; the latest last. */
  lostCloses(account: string, ms: number): LostClose[] {
    return sql<LostClose>(
      this.#db,
      `SELECT request ->> 'ticket' AS ticket, request ->> 'volume' AS volume, detail ->> 'held' AS held
       FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000) AS lost
       WHERE action = 'close' AND outcome = 'unknown' AND at > ? AND volume IS NOT NULL AND held IS NOT NULL
       AND NOT EXISTS (SELECT 1 FROM audit WHERE audit.token = lost.token AND outcome = 'failed') ORDER BY id`,
    ).all(account, new Date(Date.now() - ms).toISOString());
  }

  /** Where an AI client (`lastingName`) last asked for an order. */
  lastAccountOf(client: string | undefined): string | undefined {
    if (!client) return undefined;
    const last = sql<{ account: string }>(
      this.#db,
      `SELECT account FROM (SELECT * FROM audit ORDER BY id DESC LIMIT 1000)
       WHERE source || coalesce(':' || client, '') = ? ORDER BY id DESC`,
    ).get(client);
    return last?.account;
  }

  /** The new orders with these tokens that left: their tickets by token, null where the answer was lost and none is found. */
  sentWith(tokens: readonly string[], account: string): Map<string, number | null> {
    const rows = sql<{ token: string; ticket: number | null }>(
      this.#db,
      `SELECT token, coalesce(json_extract(detail, '$.order'),
         (SELECT ticket FROM found_orders WHERE found_orders.token = audit.token)) AS ticket FROM audit
       WHERE account = ? AND action = 'open' AND outcome IN ('executed', 'unknown')
       AND token IN (SELECT value FROM json_each(?))`,
    ).all(account, JSON.stringify(tokens));
    return new Map(rows.map(({ token, ticket }) => [token, ticket]));
  }

  /** What was asked for with the orders that have these tickets, also where their answers were lost. */
  askedWith(account: string, tickets: readonly number[]): Map<number, OpenRequest> {
    const rows = sql<{ ticket: number; request: string }>(
      this.#db,
      `SELECT json_extract(detail, '$.order') AS ticket, request FROM audit
       WHERE account = ? AND ${TAKEN} AND json_extract(detail, '$.order') IN (SELECT value FROM json_each(?))
       UNION ALL SELECT ticket, request FROM found_orders JOIN audit USING (token)
       WHERE found_orders.account = ? AND ${LOST} AND ticket IN (SELECT value FROM json_each(?))`,
    ).all(account, JSON.stringify(tickets), account, JSON.stringify(tickets));
    return new Map(rows.map(({ ticket, request }) => [ticket, JSON.parse(request)]));
  }

  /** What the newest order with this comment trades, of those that the broker has taken. */
  tradedAs(account: string, comment: string): { symbol: string; side: Side } | undefined {
    return sql<{ symbol: string; side: Side }>(
      this.#db,
      `SELECT symbol, json_extract(request, '$.side') AS side FROM audit
       WHERE account = ? AND ${TAKEN} AND json_extract(request, '$.comment') = ? ORDER BY id DESC LIMIT 1`,
    ).get(account, comment);
  }

  /** When the first order with one of these comments was sent, of those that the broker has taken. */
  firstTaken(account: string, comments: readonly string[]): number | undefined {
    const query = `SELECT min(at) AS at FROM audit WHERE account = ? AND ${TAKEN}
       AND json_extract(request, '$.comment') IN (SELECT value FROM json_each(?))`;
    const at = sql<{ at: string | null }>(this.#db, query).get(account, JSON.stringify(comments))?.at;
    return at ? Date.parse(at) : undefined;
  }

  /**
   * Whether anybody but the AI team has changed the position's stop or target through the gate, or (`modify_order`) what its
   * order had before it filled.
   */
  isMovedByOthers(ticket: number, account: string, action: "modify" | "modify_order" = "modify"): boolean {
    const text = `SELECT 1 FROM audit WHERE ${CHANGED} AND json_extract(request, '$.ticket') = ? AND account = ?
       AND action = ? AND coalesce(source, '') NOT LIKE 'team:%'`;
    return sql(this.#db, text).get(ticket, account, action) !== undefined;
  }

  /** The two prices with which this stop-limit order was sent. */
  stopLimit(account: string, ticket: number): { price: number; stoplimit: number } | undefined {
    return sql<{ price: number; stoplimit: number }>(
      this.#db,
      `SELECT json_extract(request, '$.price') AS price, json_extract(request, '$.stoplimit') AS stoplimit
       FROM audit WHERE account = ? AND json_extract(detail, '$.order') = ? AND ${STOP_LIMIT}`,
    ).get(account, ticket);
  }

  /** The tickets of the entry with several targets that this order was sent with, its own among them; none for any other. */
  bracketWith(account: string, ticket: number): number[] {
    const whole = sql<{ bracket: string | null }>(
      this.#db,
      `SELECT json_extract(detail, '$.bracket') AS bracket FROM audit
       WHERE account = ? AND ${OF_BRACKET} AND json_extract(detail, '$.order') = ?
       UNION SELECT bracket FROM found_orders WHERE account = ? AND ticket = ?`,
    ).get(account, ticket, account, ticket);
    if (!whole?.bracket) return [];
    const text = `SELECT json_extract(detail, '$.order') AS ticket FROM audit
       WHERE account = ? AND ${OF_BRACKET} AND json_extract(detail, '$.bracket') = ?
       UNION SELECT ticket FROM found_orders WHERE account = ? AND bracket = ?`;
    return sql<{ ticket: number }>(this.#db, text)
      .all(account, whole.bracket, account, whole.bracket)
      .map((row) => row.ticket);
  }

  /** The account's new orders that no answer has told of, without those that were found since. */
  unansweredOrders(account: string): UnansweredOrder[] {
    type Row = Omit<UnansweredOrder, "request" | "isLost" | "isAwaited">;
    return sql<Row & { request: string; isLost: number; isAwaited: number }>(
      this.#db,
      `SELECT isLost, isAwaited, at, leftAt, token, symbol, request,
         (SELECT json_extract(asked.detail, '$.bracket') FROM audit AS asked
          WHERE asked.token = sent.token AND asked.outcome = 'previewed') AS bracket
       FROM (SELECT 1 AS isLost, 0 AS isAwaited, at, coalesce(detail ->> 'left_at', at) AS leftAt, token, symbol, request
         FROM audit WHERE account = ? AND ${LOST}
         UNION ALL SELECT 0, lone = 1 AND source IS NULL, at, at, token, symbol, request FROM outgoing
         WHERE account = ? AND action = 'open') AS sent
       WHERE token NOT IN (SELECT token FROM found_orders)`,
    )
      .all(account, account)
      .map(({ isLost, isAwaited, request, ...row }) => ({
        ...{ ...row, isLost: isLost === 1, isAwaited: isAwaited === 1 },
        request: JSON.parse(request),
      }));
  }

  /** Whether it is known by now that this order, whose answer was lost, never came to the broker. */
  neverCame(token: string): boolean {
    return this.of(token).findLast(({ outcome }) => outcome !== "rejected")?.outcome === "failed";
  }

  /** What has this ticket at the broker is that order. */
  foundOrder(account: string, { token, bracket }: UnansweredOrder, ticket: number): void {
    sql(
      this.#db,
      "INSERT OR REPLACE INTO found_orders (token, account, bracket, ticket, untold) VALUES (?, ?, ?, ?, 1)",
    ).run(token, account, bracket, ticket);
  }

  /** The tickets that were found after a lost answer, and that nobody has taken yet with `takeUntold`. */
  untoldOrders(account: string): number[] {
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
  toldOrders(account: string): Set<string> {
    const rows = sql<{ token: string }>(this.#db, "SELECT token FROM told_orders WHERE account = ?").all(account);
    return new Set(rows.map(({ token }) => token));
  }

  /** Whether a cancel of this order went out lately. */
  hasCancelled(account: string, ticket: number): boolean {
    const query = `SELECT 1 FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE action = 'cancel' AND outcome IN ('executed', 'unknown') AND json_extract(request, '$.ticket') = ?`;
    return sql(this.#db, query).get(account, ticket) !== undefined;
  }

  /** Whether somebody has lately taken away the position's automatic stop, or tried to. */
  hasRemovedRule(account: string, ticket: number): boolean {
    const query = `SELECT 1 FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE action = 'auto' AND outcome IN ('executed', 'unknown') AND json_extract(request, '$.ticket') = ?
       AND json_extract(request, '$.be_trigger') = 0 AND json_extract(request, '$.trail') = 0`;
    return sql(this.#db, query).get(account, ticket) !== undefined;
  }

  /** The tickets of all new orders of the account that are accounted for: answered, or found after a lost answer. */
  knownTickets(account: string): number[] {
    const found = sql<{ ticket: number }>(this.#db, "SELECT ticket FROM found_orders WHERE account = ?").all(account);
    return [...this.tickets(account), ...found.map(({ ticket }) => ticket)];
  }

  /** The tickets of all new orders whose answers told that the account's broker has taken them. */
  tickets(account: string): number[] {
    return sql<{ ticket: number }>(
      this.#db,
      `SELECT json_extract(detail, '$.order') AS ticket FROM audit
       WHERE account = ? AND ${TAKEN}`,
    )
      .all(account)
      .map(({ ticket }) => ticket);
  }

  /** Those of these tickets whose orders the broker has taken within the last `ms`. */
  takenLately(account: string, tickets: readonly number[], ms: number): number[] {
    return sql<{ ticket: number }>(
      this.#db,
      `SELECT json_extract(detail, '$.order') AS ticket FROM audit
       WHERE account = ? AND ${TAKEN} AND json_extract(detail, '$.order') IN (SELECT value FROM json_each(?)) AND at > ?`,
    )
      .all(account, JSON.stringify(tickets), new Date(Date.now() - ms).toISOString())
      .map(({ ticket }) => ticket);
  }

  claimLegacy(account: string): number {
    return claimLegacyRows(this.#db, "audit", account);
  }

  close(): void {
    closeDb(this.#db);
  }
}

type AuditRow = AuditEntry & { request: string; detail: string };

const entryOf = (row: AuditRow): AuditEntry => ({
  ...row,
  request: JSON.parse(row.request),
  detail: JSON.parse(row.detail),
});
