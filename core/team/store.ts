/*
 * Keeps the cases of the team and their notes in two SQLite tables, and hands cases out only after
 * a schema has checked them. A case begins in `open` and changes through `move`, which reads the
 * stored case, lets a function work out the change, and writes the row together with its new
 * notes. Both call the `changed` hook once the transaction is through and then read the case back,
 * so callers get what was stored. The current account is asked for on each call, and it limits
 * most reads, while those that follow running or owing cases span all accounts.
 */
import { z } from "zod";
import { errorText } from "../../shared/error-text.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { MAX_TEAM_REQUEST, type TeamCase, type TeamNote, teamCaseSchema } from "../../shared/team.ts";
import { iso } from "../iso.ts";
import { type AccountScope, addColumns, closeDb, type Db, openDb, sql, tx } from "../store/db.ts";
import { readJson } from "../store/json.ts";
import { deadlineAt, type Move, type NewNote } from "./moves/move.ts";
import { tidyRequest } from "./plan.ts";

const DEFAULT_MAX_RUNNING = 3;
/** How far back lists and reports look. */
export const MAX_CASES = 200;
const NO_RISK: TeamCase["risk"] = { checks: [], lot: null, decision: null, reason: null, lock: null };
/** Asked as text: one row with broken JSON would fail the query for all. */
const OWES = `instr(hand, '"owed"') > 0`;
/**
 * Data of a note must be an object or null; a bare string or number doesn't pass.
 */
const noteData = z.record(z.string(), z.unknown()).nullable();

/**
 * These columns hold JSON as text, so they go through `toColumn` on an update and through
 * `readCase` on the way back.
 */
type JsonColumn = "plan" | "challenge" | "risk" | "execution" | "hand" | "review" | "usage";
/**
 * The two flags are stored as 0 or 1. The other columns aren't typed here, since `readCase` has
 * the schema check them.
 */
type Row = Record<JsonColumn, string | null> & { id: number; challenger: number; simulated: number };

/**
 * `notice` becomes a second note beside the opening one, and `talk` is the first content of the
 * case's `hand`.
 */
type NewCase = Pick<TeamCase, "symbol" | "request" | "mode" | "challenger" | "simulated" | "trigger"> & {
  notice?: string;
} & Pick<TeamCase["hand"], "talk">;

interface TeamStoreHooks {
  /** Called after every write; it must not write itself. */
  changed?: (account: string, id: number) => void;
  log?: (...words: string[]) => void;
}

/** The cases of the AI team, with their notes. Within a call for one account, another's cases don't exist. */
export class TeamStore {
  readonly #db: Db;
  readonly #scope: AccountScope;
  readonly #hooks: TeamStoreHooks;
  /**
   * Ids of rows already reported as unreadable, so that lists read again and again log each of
   * them once for the life of this store.
   */
  readonly #unreadable = new Set<number>();

  constructor(file: string, scope: AccountScope, hooks: TeamStoreHooks = {}) {
    this.#db = openDb(file);
    this.#scope = scope;
    this.#hooks = hooks;
    this.#db.exec(`
      CREATE TABLE IF NOT EXISTS team_cases (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        account TEXT NOT NULL,
        symbol TEXT NOT NULL,
        request TEXT NOT NULL,
        mode TEXT NOT NULL,
        challenger INTEGER NOT NULL DEFAULT 0,
        simulated INTEGER NOT NULL DEFAULT 0,
        status TEXT NOT NULL,
        outcome TEXT,
        summary TEXT,
        trigger TEXT NOT NULL,
        plan TEXT,
        challenge TEXT,
        risk TEXT NOT NULL,
        execution TEXT,
        review TEXT,
        deadline TEXT,
        attempts INTEGER NOT NULL DEFAULT 0,
        usage TEXT NOT NULL DEFAULT '{}',
        created_at TEXT NOT NULL,
        updated_at TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS team_cases_open ON team_cases (account, status);
      CREATE INDEX IF NOT EXISTS team_cases_newest ON team_cases (account, id);
      CREATE INDEX IF NOT EXISTS team_cases_running ON team_cases (id) WHERE status != 'done';
      CREATE TABLE IF NOT EXISTS team_notes (
        id INTEGER PRIMARY KEY AUTOINCREMENT,
        case_id INTEGER NOT NULL,
        role TEXT NOT NULL,
        kind TEXT NOT NULL,
        text TEXT NOT NULL,
        data TEXT,
        at TEXT NOT NULL
      );
      CREATE INDEX IF NOT EXISTS team_notes_case ON team_notes (case_id);
    `);
    // `hand` isn't among the columns created above, so it has to be added before the next
    // statement builds an index whose condition reads it.
    addColumns(this.#db, "team_cases", { hand: "TEXT" });
    // Shares its condition with the query in `followed`, because SQLite uses a partial index only
    // where the query's own condition implies that of the index. A null `hand` doesn't meet it.
    this.#db.exec(`CREATE INDEX IF NOT EXISTS team_cases_owing ON team_cases (id) WHERE ${OWES}`);
  }

  /** Throws for a row that can't be read. */
  get(id: number): TeamCase | undefined {
    // With no account in scope, coalesce compares the column with itself, so the case is found
    // whichever account it belongs to.
    const row = sql<Row>(this.#db, "SELECT * FROM team_cases WHERE id = ? AND account = coalesce(?, account)").get(
      id,
      this.#scope() ?? null,
    );
    return row && readCase(row);
  }

  /** Of whichever account; nothing for a row that can't be read. */
  find(id: number): TeamCase | undefined {
    return this.#readable(sql<Row>(this.#db, "SELECT * FROM team_cases WHERE id = ?").all(id))[0];
  }

  /**
   * Refuses a case of another account just as it does one that doesn't exist.
   */
  need(id: number): TeamCase {
    const found = this.get(id);
    if (!found) throw refuse("case_gone", { number: id });
    return found;
  }

  /** The account's cases, newest first. */
  list({ open = false, limit = 50 } = {}): TeamCase[] {
    const account = this.#account();
    // Keeps the limit between 1 and MAX_CASES: 0 becomes 1, and 500 becomes 200.
    const most = Math.min(Math.max(limit, 1), MAX_CASES);
    if (!open) {
      const text = "SELECT * FROM team_cases WHERE account = ? ORDER BY id DESC LIMIT ?";
      return this.#readable(sql<Row>(this.#db, text).all(account, most));
    }
    // `running` gives the oldest first and spans all accounts, so the order is turned round before
    // the cut: the newest are the ones that stay.
    return this.running()
      .filter((one) => one.account === account)
      .reverse()
      .slice(0, most);
  }

  /** Of every account, oldest first. */
  running(): TeamCase[] {
    return this.#readable(sql<Row>(this.#db, "SELECT * FROM team_cases WHERE status != 'done' ORDER BY id").all());
  }

  /** The running cases, and those that have ended but still owe a position its protection rule. */
  followed(): TeamCase[] {
    const owing = sql<Row>(this.#db, `SELECT * FROM team_cases WHERE ${OWES} ORDER BY id`).all();
    // An unfinished case that owes a rule is in both queries; keeping only finished ones from the
    // second stops it from appearing twice.
    return [...this.running(), ...this.#readable(owing).filter(({ status }) => status === "done")];
  }

  /** The newest of these cases whose order has closed, or has never filled. Those that others have taken over aren't among them. */
  traded(ids: readonly number[], limit: number): TeamCase[] {
    if (ids.length === 0) return [];
    // The ids travel as one JSON parameter, so the statement's text stays the same however many
    // there are.
    const text = `SELECT * FROM team_cases WHERE id IN (SELECT value FROM json_each(?)) AND execution IS NOT NULL
      AND outcome IN ('executed', 'expired', 'cancelled') ORDER BY id DESC LIMIT ?`;
    return this.#readable(sql<Row>(this.#db, text).all(JSON.stringify(ids), limit));
  }

  notes(id: number): TeamNote[] {
    // Notes carry no account of their own, so the case is looked up first to refuse those of
    // another account.
    this.need(id);
    const text = "SELECT * FROM team_notes WHERE case_id = ? ORDER BY id";
    return sql<Omit<TeamNote, "data"> & { data: string | null }>(this.#db, text)
      .all(id)
      .map((row) => ({ ...row, data: readJson(noteData, row.data, null) }));
  }

  /**
   * Opens a case unless its symbol already has a running one or the account has `max` of them.
   * Nothing here awaits, so no other call in this process can come between these checks and the
   * insert.
   */
  open(asked: NewCase, max = DEFAULT_MAX_RUNNING, time = Date.now()): TeamCase {
    const account = this.#account();
    const symbol = asked.symbol.trim();
    const request = tidyRequest(asked.request);
    if (!symbol) throw refuse("case_without_symbol");
    checkRequest(request);
    // The default limit of 50 could hide a running case from the symbol check below.
    const running = this.list({ open: true, limit: MAX_CASES });
    const busy = running.find((one) => one.symbol.toUpperCase() === symbol.toUpperCase());
    if (busy) {
      const hasEntered = busy.status === "active" || busy.status === "reviewing";
      throw refuse(hasEntered ? "symbol_has_entered_case" : "symbol_has_case", {
        number: busy.id,
        symbol: busy.symbol,
      });
    }
    // With a maximum of 3, the fourth case is refused while three are running.
    if (running.length >= max) throw refuse("cases_full", { most: max });

    const { mode, trigger } = asked;
    const notes: NewNote[] = [{ role: "app", kind: "opened", text: request, data: { trigger } }];
    if (asked.notice?.trim()) notes.push({ role: "app", kind: "notice", text: asked.notice.trim() });
    const id = tx(this.#db, () => {
      const { lastInsertRowid } = sql(
        this.#db,
        `INSERT INTO team_cases
           (account, symbol, request, mode, challenger, simulated, status, trigger, risk, hand, created_at, updated_at)
         VALUES (@account, @symbol, @request, @mode, @challenger, @simulated, 'new', @trigger, @risk, @hand, @at, @at)`,
      ).run({
        account,
        symbol,
        request,
        mode,
        challenger: Number(asked.challenger),
        simulated: Number(asked.simulated),
        trigger: trigger.slice(0, 80),
        risk: JSON.stringify(NO_RISK),
        hand: JSON.stringify({ talk: asked.talk }),
        at: iso(time),
      });
      this.#addNotes(Number(lastInsertRowid), notes, time);
      return Number(lastInsertRowid);
    });
    // Called after the transaction, so a listener that reads the case finds it stored with its
    // notes.
    this.#hooks.changed?.(account, id);
    return this.need(id);
  }

  /** The only way in which a case changes: its row and its notes are written together, or not at all. */
  move(id: number, move: Move, time = Date.now()): TeamCase {
    const old = this.need(id);
    // The notes are passed as a function, so they are read only if the move asks for them.
    const change = move(old, { time, notes: () => this.notes(id) });
    // A move that returns nothing leaves the row, its `updated_at` and the listeners untouched.
    if (!change) return old;
    const { notes = [], ...fields } = change;
    const status = fields.status ?? old.status;
    // A new status starts with a fresh deadline and no attempts. Being spread last, these win over
    // whatever the move set itself; with an unchanged status this is false and adds nothing.
    const newTurn = status !== old.status && { deadline: deadlineAt(status, time), attempts: 0 };
    // Check the case before it is stored: a figure that JSON can't hold would make the row unreadable for good.
    const next = teamCaseSchema.parse({ ...old, ...fields, ...newTurn, updated_at: iso(time) });
    tx(this.#db, () => {
      this.#addNotes(id, notes, time);
      sql(
        this.#db,
        `UPDATE team_cases SET mode = @mode, status = @status, outcome = @outcome, summary = @summary, plan = @plan,
           challenge = @challenge, risk = @risk, execution = @execution, hand = @hand, review = @review,
           deadline = @deadline, attempts = @attempts, usage = @usage, updated_at = @updated_at
         WHERE id = @id`,
      ).run(Object.fromEntries(Object.entries(next).map(([name, value]) => [name, toColumn(value)])));
    });
    this.#hooks.changed?.(old.account, id);
    return this.need(id);
  }

  close(): void {
    closeDb(this.#db);
  }

  #account(): string {
    const account = this.#scope();
    if (!account) throw refuse("case_without_account");
    return account;
  }

  /**
   * Expects to run inside the caller's transaction. A note without its own `at` gets the time of
   * the write, and text beyond 1200 characters is cut off.
   */
  #addNotes(id: number, notes: NewNote[], time: number): void {
    const insert = sql(this.#db, "INSERT INTO team_notes (case_id, role, kind, text, data, at) VALUES (?,?,?,?,?,?)");
    for (const { role, kind, text, data = null, at = time } of notes) {
      insert.run(id, role, kind, text.slice(0, 1200), toColumn(data), iso(at));
    }
  }

  /** One broken row must stop neither the board nor the cases beside it. */
  #readable(rows: Row[]): TeamCase[] {
    return rows.flatMap((row) => {
      try {
        return [readCase(row)];
      } catch (error) {
        if (!this.#unreadable.has(row.id)) this.#hooks.log?.(errorText(error));
        this.#unreadable.add(row.id);
        return [];
      }
    });
  }
}

/**
 * Expects text that `tidyRequest` has been through; an empty request is refused with the same
 * reason as one that is too long.
 */
export function checkRequest(tidied: string): void {
  if (tidied && tidied.length <= MAX_TEAM_REQUEST) return;
  throw refuse("case_request_length", { most: MAX_TEAM_REQUEST });
}

/**
 * Null stays a database NULL instead of becoming the text "null", and plain strings are stored
 * without quotes.
 */
const toColumn = (value: unknown) => (typeof value === "object" && value !== null ? JSON.stringify(value) : value);

function readCase(row: Row): TeamCase {
  // A NULL or empty column is read as JSON null, for which risk, hand and usage then get their
  // defaults.
  const json = (column: JsonColumn): unknown => JSON.parse(row[column] || "null");
  try {
    return teamCaseSchema.parse({
      ...row,
      challenger: row.challenger === 1,
      simulated: row.simulated === 1,
      plan: json("plan"),
      challenge: json("challenge"),
      risk: json("risk") ?? NO_RISK,
      execution: json("execution"),
      hand: json("hand") ?? {},
      review: json("review"),
      usage: json("usage") ?? {},
    });
  } catch (cause) {
    // Names the row, since the parser's own error, kept as the cause, doesn't know which case it
    // came from.
    throw new Error(`team case ${row.id} is stored in a form that can't be read`, { cause });
  }
}
