import { AsyncResource } from "node:async_hooks";
import type { ChangedLevels } from "../../shared/changed-levels.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { EaAutoRule, OpenRequest, Side, TradeReply, TradeRequest } from "../bridge/records.ts";
import { clientName, sourceOf } from "../call/call.ts";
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
import { type AutoRequest, ExpertRules } from "./expert-rules.ts";
import { type DeclinedDeed, type EndedWait, LateNotes } from "./late-notes.ts";
import { LOST, LostOrders } from "./lost-orders.ts";
import { OutgoingOrders } from "./outgoing-orders.ts";
import { Owed } from "./owed.ts";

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
/** The id of the conditional order that has this token. */
export const conditionalOf = (token: string): number | undefined =>
  token.startsWith(CONDITIONAL) ? Number(token.slice(CONDITIONAL.length)) : undefined;

/** The rows of new orders that the broker has taken. */
const TAKEN = "action = 'open' AND outcome = 'executed'";

/** The rows of whatever the broker has taken, or may have. */
const LEFT = "outcome IN ('executed', 'unknown')";

/** An account's latest ones, without those whose answers were lost and of which it is known by now that nothing was done. */
const DONE = `(SELECT * FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000) AS sent
  WHERE ${LEFT} AND NOT EXISTS (SELECT 1 FROM audit AS undone
    WHERE undone.token = sent.token AND undone.id > sent.id AND undone.outcome = 'failed')) AS done`;

/** The rows of parts of one entry with several targets. */
const OF_BRACKET = `${TAKEN} AND json_extract(detail, '$.bracket') IS NOT NULL`;

/** Those of changes to a position's stop and target, or to a waiting order, also where the answer was lost. */
const MAY_HAVE_CHANGED = `action IN ('modify', 'modify_order') AND ${LEFT}`;
const CHANGED = `${MAY_HAVE_CHANGED} AND outcome = 'executed'`;

/**
 * The latest rows of whatever has closed or cancelled one of these tickets (`ended`). Whoever closed a part has ended nothing,
 * unless they count as well.
 */
const ENDINGS = `${DONE}, json_each(?) AS ended
  WHERE (
    action IN ('cancel', 'close') AND request ->> 'ticket' = ended.value AND (? OR NOT EXISTS (
      SELECT 1 FROM audit AS asked WHERE asked.token = done.token AND asked.detail ->> 'stays_open' > 0))
    OR action = 'close_many' AND ',' || (request ->> 'tickets') || ',' LIKE '%,' || ended.value || ',%' AND NOT EXISTS (
      SELECT 1 FROM audit AS told, json_each(told.detail, '$.skipped') AS kept
      WHERE told.token = done.token AND kept.value ->> 'ticket' = ended.value))`;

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
  /** Of an order that was to wait: `at` is when it was filled, and nobody knows when it was placed. */
  isFill?: boolean;
}

interface OpenedOrder {
  at: number;
  simulated: boolean;
  /** The request of an order whose answer was lost, and its preview's token. */
  lost?: OpenRequest & { token: string };
}

/** Hears what the broker has taken of an AI (`lastingName`, or its seat). */
type OnAiStep = (step: AuditRecord, ai: string) => void;

/** Every preview, refusal and order, with who asked for it. Rows are only ever added. */
export class AuditLog {
  readonly outgoing: OutgoingOrders;
  readonly lost: LostOrders;
  readonly rules: ExpertRules;
  readonly owed: Owed;
  readonly declined: LateNotes<DeclinedDeed>;
  readonly ended: LateNotes<EndedWait>;
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #onAiStep: OnAiStep | undefined;
  readonly #late = new Set<() => void>();
  /** On which accounts AIs work, as JSON, by who they are. */
  readonly #work = new Map<string, string>();

  constructor(file: string, scope: AccountScope, onAiStep?: OnAiStep) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#onAiStep = onAiStep;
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
    this.#db.exec(`DROP INDEX IF EXISTS audit_moved_levels; DROP INDEX IF EXISTS audit_stop_limit;
      DROP INDEX IF EXISTS audit_changes; CREATE INDEX IF NOT EXISTS audit_all_changes
      ON audit (json_extract(request, '$.ticket')) WHERE ${MAY_HAVE_CHANGED}`);
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_bracket
      ON audit (account, json_extract(detail, '$.bracket'), json_extract(detail, '$.order')) WHERE ${OF_BRACKET}`);
    this.#db.exec(
      `CREATE INDEX IF NOT EXISTS audit_taken ON audit (account, json_extract(detail, '$.order')) WHERE ${TAKEN}`,
    );
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_left ON audit (account) WHERE ${LEFT}`);
    this.#db.exec(`CREATE INDEX IF NOT EXISTS audit_lost ON audit (account) WHERE ${LOST}`);
    // What a look at the positions of a confirmed preview has found: by then the log has its row.
    this.#db.exec("CREATE TABLE IF NOT EXISTS found_trouble (token TEXT PRIMARY KEY, why TEXT NOT NULL)");
    this.#db.exec("CREATE TABLE IF NOT EXISTS last_work (ai TEXT PRIMARY KEY, accounts TEXT NOT NULL)");
    this.outgoing = new OutgoingOrders(this.#db, scope);
    this.lost = new LostOrders(this.#db, ({ leftAt, ...order }, account, ticket) => {
      this.#tellAiStep({ ...order, action: "open", account, at: Date.parse(leftAt), detail: { order: ticket } });
    });
    this.rules = new ExpertRules(this.#db);
    this.owed = new Owed(this.#db);
    this.declined = new LateNotes(this.#db, "declined", ({ ai, symbol, risky, does, tickets, of }) => [
      ai,
      symbol,
      risky,
      does,
      tickets,
      of,
    ]);
    this.ended = new LateNotes(this.#db, "ended", ({ account, id }) => [account, id]);
  }

  record(outcome: AuditOutcome, entry: AuditRecord): void {
    if (outcome === "unknown" && this.outgoing.isFinal) return;
    if (!ENDED.has(outcome)) {
      this.#insert(outcome, entry);
      return;
    }
    tx(this.#db, () => {
      this.#insert(outcome, entry);
      if (outcome === "unknown") this.outgoing.lose(entry.token);
      // What is refused because the program's end has cut the lines is told at the next start.
      const kept = outcome === "unknown" ? "lost" : this.outgoing.isFinal ? "unsent" : "";
      sql(this.#db, "DELETE FROM outgoing WHERE token = ? AND action != ?").run(entry.token ?? null, kept);
      const { account = this.#scope() } = entry;
      if (!account) return;
      const request = entry.request as TradeRequest;
      // Whoever overlooks that a grid's target wasn't set counts on it: once the terminal is back without it, they are told.
      const isSet = outcome === "executed";
      if (isSet) {
        this.rules.note(account, request);
        this.owed.noteOpened(account, entry);
      } else if (entry.action === "basket") this.rules.note(account, request, outcome === "unknown" ? "unsure" : true);
    });
    if (outcome === "executed") this.#tellAiStep(entry);
  }

  #tellAiStep(entry: AuditRecord): void {
    const ai = this.#onAiStep && this.#senderOf(entry.token);
    if (ai) this.#onAiStep?.({ ...entry, account: entry.account ?? this.#scope() }, ai);
  }

  /** Which AI has sent what has this token; none where its user has. Whoever finds it done after a lost answer hasn't. */
  #senderOf(token: string | null | undefined): string | undefined {
    const text = `SELECT source || coalesce(':' || client, '') AS ai FROM audit
      WHERE token = ? AND ${LEFT} ORDER BY id LIMIT 1`;
    return sql<{ ai: string | null }>(this.#db, text).get(token ?? null)?.ai ?? undefined;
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

  /** Who has sent what has this token, if its answer was lost: whoever finds out what became of it hasn't. */
  #lostBy(token: string | null | undefined) {
    const text = "SELECT source, client FROM audit WHERE token = ? AND outcome = 'unknown' ORDER BY id LIMIT 1";
    return sql<Pick<AuditEntry, "source" | "client">>(this.#db, text).get(token ?? null);
  }

  #insert(outcome: AuditOutcome, entry: AuditRecord): void {
    const { source, client } = (ENDED.has(outcome) && this.#lostBy(entry.token)) || {
      source: sourceOf(),
      client: clientName(),
    };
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
      source ?? null,
      client ?? null,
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

  /** When its first entry was written (ms); none while it is empty. */
  began(): number | undefined {
    const first = sql<{ at: string }>(this.#db, "SELECT at FROM audit ORDER BY id LIMIT 1").get();
    return first && Date.parse(first.at);
  }

  /** How many of the account's orders since then this caller has asked for that went out, or may have. */
  openedFor(source: string, account: string, since: string): number {
    const text = `SELECT COUNT(*) AS count FROM audit WHERE account = ? AND at >= ? AND action = 'open' AND ${LEFT}
      AND (source = ? OR EXISTS (SELECT 1 FROM audit AS asked WHERE asked.token = audit.token AND asked.source = ?))`;
    return sql<{ count: number }>(this.#db, text).get(account, since, source, source)?.count ?? 0;
  }

  /** Notes on which accounts an AI works by now. While the disk is full that is known here, and `catchUp` writes it. */
  noteWork(ai: string, accounts: readonly string[]): void {
    const text = JSON.stringify(accounts);
    if (this.#work.get(ai) === text) return;
    this.#work.set(ai, text);
    const write = () =>
      sql(this.#db, "INSERT OR REPLACE INTO last_work (ai, accounts) VALUES (?, ?)").run(ai, this.#work.get(ai));
    try {
      write();
    } catch {
      // Whoever catches up hears why.
      this.#late.add(write);
    }
  }

  /** On which accounts an AI last worked. */
  lastWorkOf(ai: string | undefined): string[] {
    if (!ai) return [];
    const kept = sql<{ accounts: string }>(this.#db, "SELECT accounts FROM last_work WHERE ai = ?").get(ai);
    const text = this.#work.get(ai) ?? kept?.accounts;
    if (text) return JSON.parse(text);
    // An earlier version only noted the orders that it asked for.
    const last = sql<{ account: string }>(
      this.#db,
      `SELECT account FROM (SELECT * FROM audit ORDER BY id DESC LIMIT 1000)
       WHERE source || coalesce(':' || client, '') = ? ORDER BY id DESC`,
    ).get(ai);
    return last ? [last.account] : [];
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

  /** By these deals, the new orders at the market that were answered with them. */
  ordersOf(account: string, deals: readonly number[]): Map<number, number> {
    const rows = sql<{ deal: number; ticket: number }>(
      this.#db,
      `SELECT detail ->> 'deal' AS deal, detail ->> 'order' AS ticket FROM audit
       WHERE account = ? AND ${TAKEN} AND detail ->> 'deal' IN (SELECT value FROM json_each(?))`,
    ).all(account, JSON.stringify(deals));
    return new Map(rows.map(({ deal, ticket }) => [deal, ticket]));
  }

  /** Which AIs had asked for the orders that have these tickets, whoever has sent them, and what those open. */
  askedByAi(
    account: string,
    tickets: readonly number[],
  ): { source: string; client: string | null; request: OpenRequest }[] {
    return sql<{ source: string; client: string | null; request: string }>(
      this.#db,
      `SELECT DISTINCT source, client, request FROM audit WHERE source IS NOT NULL AND action = 'open' AND token IN
         (SELECT token FROM audit WHERE account = ? AND ${TAKEN}
          AND json_extract(detail, '$.order') IN (SELECT value FROM json_each(?)))`,
    )
      .all(account, JSON.stringify(tickets))
      .map((row) => ({ ...row, request: JSON.parse(row.request) }));
  }

  /** Which AI (`lastingName`, or its seat) had asked for each of the orders that have these tickets, whoever has sent it. */
  aiBehind(account: string, tickets: readonly number[]): Map<number, string> {
    const rows = sql<{ ticket: number; ai: string }>(
      this.#db,
      `SELECT ticket, source || coalesce(':' || client, '') AS ai FROM
         (SELECT token, json_extract(detail, '$.order') AS ticket FROM audit
          WHERE account = ? AND ${TAKEN} AND json_extract(detail, '$.order') IN (SELECT value FROM json_each(?))
          UNION SELECT token, ticket FROM found_orders WHERE account = ? AND ticket IN (SELECT value FROM json_each(?)))
       JOIN audit USING (token) WHERE source IS NOT NULL AND action = 'open'`,
    ).all(account, JSON.stringify(tickets), account, JSON.stringify(tickets));
    return new Map(rows.map(({ ticket, ai }) => [ticket, ai]));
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

  /** Which AI but the team has last changed one of these positions or orders through the gate; none where its user has. */
  lastChanger(account: string, tickets: readonly number[]): string | undefined {
    const text = `SELECT source || coalesce(':' || client, '') AS ai FROM audit WHERE ${CHANGED}
       AND json_extract(request, '$.ticket') IN (SELECT value FROM json_each(?)) AND account = ?
       AND coalesce(source, '') NOT LIKE 'team:%' ORDER BY id DESC LIMIT 1`;
    return sql<{ ai: string | null }>(this.#db, text).get(JSON.stringify(tickets), account)?.ai ?? undefined;
  }

  /** Whether a change that went through the gate has put the stop of this position or order there. */
  hasSetStop(account: string, ticket: number, sl: number, rounded: number): boolean {
    const text = `SELECT 1 FROM audit WHERE ${CHANGED} AND json_extract(request, '$.ticket') = ? AND account = ?
       AND abs(json_extract(detail, '$.changed.sl.to') - ?) <= ?`;
    return sql(this.#db, text).get(ticket, account, sl, rounded) !== undefined;
  }

  /**
   * Where this level of the position or order was put through the gate, oldest first, and by which AI; none where its user has.
   * `from` is where it then stood; it came with the order where that is missing. `asked`: which AI had prepared it, whoever has
   * sent it. `isUnsure`: no answer came, and nobody has found out yet whether it was done.
   */
  levelsSet(
    account: string,
    ticket: number,
    level: keyof ChangedLevels,
  ): { from?: number; to: number; ai?: string; asked?: string; at: number; isUnsure: boolean }[] {
    const who = `source || coalesce(':' || client, '') AS ai, at,
      (SELECT source || coalesce(':' || client, '') FROM audit AS prepared
       WHERE prepared.token = audit.token AND source IS NOT NULL ORDER BY id LIMIT 1) AS asked`;
    // Whoever finds an order after its answer was lost hasn't sent it.
    const opening = `SELECT NULL AS "from", coalesce(request ->> @level, 0) AS "to", ${who}, 0 AS isUnsure FROM audit
       WHERE action = 'open' AND ${LEFT} AND token IN
         (SELECT token FROM audit WHERE account = @account AND ${TAKEN} AND json_extract(detail, '$.order') = @ticket
          UNION SELECT token FROM found_orders WHERE account = @account AND ticket = @ticket) ORDER BY id LIMIT 1`;
    // Once it is known what became of a lost one, another row of its token tells that.
    const changes = `SELECT detail -> 'changed' -> @level ->> 'from' AS "from",
         detail -> 'changed' -> @level ->> 'to' AS "to", ${who}, outcome = 'unknown' AND NOT EXISTS (
           SELECT 1 FROM audit AS done WHERE done.token = audit.token AND done.outcome = 'executed') AS isUnsure
       FROM audit WHERE ${MAY_HAVE_CHANGED} AND json_extract(request, '$.ticket') = @ticket AND account = @account
       AND "to" IS NOT NULL AND NOT EXISTS (SELECT 1 FROM audit AS other WHERE other.token = audit.token
         AND (other.id > audit.id AND other.outcome = 'failed'
           OR other.id < audit.id AND other.outcome = 'unknown' AND other.detail -> 'changed' IS NOT NULL)) ORDER BY id`;
    type Row = {
      from: number | null;
      to: number;
      ai: string | null;
      at: string;
      asked: string | null;
      isUnsure: number;
    };
    return [opening, changes]
      .flatMap((text) => sql<Row>(this.#db, text).all({ level, ticket, account }))
      .map(({ from, to, ai, at, asked, isUnsure }) => ({
        from: from ?? undefined,
        to,
        ai: ai ?? undefined,
        asked: asked ?? undefined,
        at: Date.parse(at),
        isUnsure: isUnsure === 1,
      }));
  }

  /**
   * For a change of this level that was asked for before, without an answer, within the last `ms`: what the level was then,
   * and which AI has changed it since.
   */
  lostChange(
    account: string,
    ticket: number,
    level: keyof ChangedLevels,
    to: number,
    ms: number,
  ): { from: number; ai: string | null } | undefined {
    // Once it is known that the change was made, the log tells that in another row of its token.
    const text = `WITH changes AS (SELECT id, at, outcome, token, source || coalesce(':' || client, '') AS ai,
         detail -> 'changed' -> ? AS changed
       FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE action IN ('modify', 'modify_order') AND ${LEFT} AND request ->> 'ticket' = ? AND changed IS NOT NULL)
       SELECT changed ->> 'from' AS "from", (SELECT ai FROM changes AS later WHERE later.id > lost.id
         AND later.token <> lost.token AND outcome = 'executed' ORDER BY id DESC LIMIT 1) AS ai
       FROM changes AS lost WHERE outcome = 'unknown' AND at > ? AND changed ->> 'to' = ?
       AND NOT EXISTS (SELECT 1 FROM changes AS again WHERE again.id > lost.id AND again.token <> lost.token
         AND again.changed ->> 'to' = lost.changed ->> 'to') ORDER BY id DESC LIMIT 1`;
    const since = new Date(Date.now() - ms).toISOString();
    return sql<{ from: number; ai: string | null }>(this.#db, text).get(level, account, ticket, since, to);
  }

  /**
   * What was changed of this position or order after the request with this token had been prepared; the earliest first.
   * `byDesks`: only by the AI team and the watches.
   */
  changedSince(token: string, account: string, ticket: number, byDesks = false): ChangedLevels[] {
    const text = `SELECT json_extract(detail, '$.changed') AS changed FROM audit
       WHERE id > (SELECT min(id) FROM audit WHERE token = ?) AND token <> ? AND ${CHANGED} AND account = ?
       AND json_extract(request, '$.ticket') = ? AND changed IS NOT NULL
       AND (? = 0 OR source LIKE 'team:%' OR source LIKE 'watch:%') ORDER BY id`;
    return sql<{ changed: string }>(this.#db, text)
      .all(token, token, account, ticket, Number(byDesks))
      .map(({ changed }) => JSON.parse(changed));
  }

  /** The tickets of the entry with several targets that this order was sent with, its own among them; none for any other. */
  bracketWith(account: string, ticket: number): number[] {
    const whole = sql<{ bracket: string | null }>(
      this.#db,
      `SELECT json_extract(detail, '$.bracket') AS bracket FROM audit
       WHERE account = ? AND ${OF_BRACKET} AND json_extract(detail, '$.order') = ?
       UNION SELECT bracket FROM found_orders WHERE account = ? AND ticket = ?`,
    ).get(account, ticket, account, ticket);
    return whole?.bracket ? this.#ofBracket(account, whole.bracket) : [];
  }

  #ofBracket(account: string, bracket: string): number[] {
    const text = `SELECT json_extract(detail, '$.order') AS ticket FROM audit
       WHERE account = ? AND ${OF_BRACKET} AND json_extract(detail, '$.bracket') = ?
       UNION SELECT ticket FROM found_orders WHERE account = ? AND bracket = ?`;
    return sql<{ ticket: number }>(this.#db, text)
      .all(account, bracket, account, bracket)
      .map((row) => row.ticket);
  }

  /** The entry with several targets that went out lately without the orders for these ones, and the tickets of its others. */
  bracketWithout(
    account: string,
    { symbol, side, sl, tps }: { symbol: string; side: Side; sl: number; tps: readonly number[] },
  ): { bracket: string; tickets: number[] } | undefined {
    const text = `SELECT detail ->> 'bracket' AS bracket, request ->> 'tp' AS tp,
         max(token IN (SELECT token FROM ${DONE})) AS hasLeft
       FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE outcome = 'previewed' AND action = 'open' AND bracket IS NOT NULL
       AND symbol = ? AND request ->> 'side' = ? AND request ->> 'sl' = ? GROUP BY bracket, tp ORDER BY max(id) DESC`;
    const legs = sql<{ bracket: string; tp: number; hasLeft: number }>(this.#db, text).all(
      account,
      account,
      symbol,
      side,
      sl,
    );
    const lacksAll = (bracket: string) =>
      tps.every((tp) => legs.some((leg) => leg.bracket === bracket && leg.tp === tp && !leg.hasLeft));
    const whole = legs.find(({ bracket, hasLeft }) => hasLeft && lacksAll(bracket));
    return whole && { bracket: whole.bracket, tickets: this.#ofBracket(account, whole.bracket) };
  }

  /** Whether a cancel of this order went out lately. */
  hasCancelled(account: string, ticket: number): boolean {
    const query = `SELECT 1 FROM ${DONE} WHERE action = 'cancel' AND json_extract(request, '$.ticket') = ?`;
    return sql(this.#db, query).get(account, ticket) !== undefined;
  }

  /**
   * Which AIs have lately cancelled or closed what has these tickets, and whether a waiting order is among it. Where anybody
   * else has ended some of them, none is named. Whoever closed a part has ended nothing; `inPart`: they count as well.
   */
  endedBy(account: string, tickets: readonly number[], inPart = false): { ais?: string[]; waited?: true } {
    const endings = sql<{ ai: string; ticket: number }>(
      this.#db,
      `SELECT DISTINCT source || coalesce(':' || client, '') AS ai, ended.value AS ticket
       FROM ${ENDINGS} AND source IS NOT NULL`,
    ).all(account, JSON.stringify(tickets), Number(inPart));
    const isTold = tickets.every((each) => endings.some(({ ticket }) => ticket === each));
    const ais = isTold ? [...new Set(endings.map(({ ai }) => ai))] : [];
    const waited = [...this.askedWith(account, tickets).values()].some(({ type }) => type !== "market");
    return { ...(ais.length > 0 && { ais }), ...(waited && { waited }) };
  }

  /**
   * By whom the position was lately closed through the gate: the AI that had prepared it, whoever sent it, or null for others.
   * `inPart`: as for `endedBy`.
   */
  closersOf(account: string, ticket: number, inPart = false): (string | null)[] {
    return sql<{ ai: string | null }>(
      this.#db,
      `SELECT DISTINCT (SELECT source || coalesce(':' || client, '') FROM audit AS asked
         WHERE asked.token = done.token ORDER BY id LIMIT 1) AS ai FROM ${ENDINGS}`,
    )
      .all(account, JSON.stringify([ticket]), Number(inPart))
      .map(({ ai }) => ai);
  }

  /**
   * What the answers to other closes of this position, or a part of it, told since the one with this token was prepared; or to
   * other cancels of this order, which may have the number of a position that a part of it has opened.
   */
  endedBeside(
    token: string,
    account: string,
    ticket: number,
    by: "close" | "cancel",
  ): Pick<TradeReply, "deal" | "deals">[] {
    return sql<{ detail: string }>(
      this.#db,
      `SELECT detail FROM ${ENDINGS} AND outcome = 'executed' AND (action = 'cancel') = ? AND token <> ?
       AND done.id > (SELECT min(id) FROM audit WHERE token = ?)`,
    )
      .all(account, JSON.stringify([ticket]), 1, Number(by === "cancel"), token, token)
      .map(({ detail }) => JSON.parse(detail) ?? {});
  }

  /** Whether its user has lately closed the position, or a part of it, by a press in the window. */
  isClosedByPress(account: string, ticket: number): boolean {
    const query = `SELECT 1 FROM ${ENDINGS} AND EXISTS (
      SELECT 1 FROM audit AS sent WHERE sent.token = done.token AND sent.detail ->> 'by_user')`;
    return sql(this.#db, query).get(account, JSON.stringify([ticket]), 1) !== undefined;
  }

  /** Whether this AI was told within the last `ms` that its order could end the day beyond its limit at its stop. */
  wasBeyondDay(account: string, ai: string, { symbol, side }: { symbol: string; side: Side }, ms: number): boolean {
    // A preview also warns of what its AI may send.
    const query = `SELECT 1 FROM (SELECT * FROM audit WHERE account = ? ORDER BY id DESC LIMIT 1000)
       WHERE at > ? AND symbol = ? AND request ->> 'side' = ? AND source || coalesce(':' || client, '') = ?
       AND detail -> 'why' LIKE '%"day_loss_at_stops"%'
       AND (outcome = 'rejected' OR detail -> 'why' LIKE '%"user_opens_beyond_day"%')`;
    const since = new Date(Date.now() - ms).toISOString();
    return sql(this.#db, query).get(account, since, symbol, side, ai) !== undefined;
  }

  /** The automatic stops that the position was lately given, also those that it no longer has. */
  rulesSet(account: string, ticket: number): AutoRequest[] {
    const query = `SELECT request FROM ${DONE} WHERE action = 'auto' AND json_extract(request, '$.ticket') = ?`;
    return sql<{ request: string }>(this.#db, query)
      .all(account, ticket)
      .map(({ request }) => JSON.parse(request));
  }

  /**
   * The automatic stop that its user has lately given the position themselves, all 0 where they have removed it. None where an
   * AI has changed it since.
   */
  usersRule(account: string, ticket: number): (AutoRequest & { at: number }) | undefined {
    // What the program sets by itself only brings back what was there.
    const query = `SELECT request, at, detail ->> 'by_user' AS by_user FROM ${DONE}
       WHERE action = 'auto' AND json_extract(request, '$.ticket') = ? AND (source IS NOT NULL OR by_user)
       ORDER BY id DESC LIMIT 1`;
    const last = sql<{ request: string; at: string; by_user: number | null }>(this.#db, query).get(account, ticket);
    return last?.by_user ? { ...JSON.parse(last.request), at: Date.parse(last.at) } : undefined;
  }

  /** The automatic stop that the position had when it was next given one after the request with this token. */
  ruledSince(token: string, account: string, ticket: number): Partial<EaAutoRule> | undefined {
    const query = `SELECT detail -> 'ruled' AS ruled FROM ${DONE}
       WHERE action = 'auto' AND outcome = 'executed' AND json_extract(request, '$.ticket') = ? AND ruled IS NOT NULL
       AND token <> ? AND id > (SELECT min(id) FROM audit WHERE token = ?) ORDER BY id LIMIT 1`;
    const next = sql<{ ruled: string }>(this.#db, query).get(account, ticket, token, token);
    return next && JSON.parse(next.ruled);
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
