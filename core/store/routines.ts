import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import {
  MAX_ROUTINE_NAME,
  MAX_ROUTINES,
  MAX_RULES,
  promptIn,
  type RoutineStep,
  routineSteps,
  stepsProblem,
  tidy,
} from "../../shared/routines.ts";
import { addColumns, type Db, openDb, sql } from "./db.ts";
import { restoreRows, type StoredRow, tableRows, type UndoableTable } from "./snapshot.ts";

export interface Routine {
  id: number;
  name: string;
  steps: RoutineStep[];
  /** The user's own checklist for this set-up. */
  rules: string | null;
  /** Offered in the chart's toolbar. */
  pinned: boolean;
  created_by: string;
  /** Whoever saved it last. */
  updated_by: string;
  /** Whose words its request to the AI in the terminal is, whoever has saved the routine since. */
  prompt_by: string;
  /** What that one calls itself, if it is an outside client. */
  prompt_client: string | null;
  /** The last request of an AI's that its user has read and agreed to play. */
  prompt_read: string | null;
  /** The accounts on which they agreed to that one knowing that its orders use real money there. */
  prompt_real: string[];
  rules_by: string;
  created_at: string;
  updated_at: string;
  /** The last play that came to its end. */
  last_run: string | null;
}

/** Rules and a pin that are left out stay as they are. */
type RoutineInput = Pick<Routine, "name" | "steps"> &
  Partial<Pick<Routine, "rules" | "pinned">> & {
    /** The name that it has had so far, where it gets another. */
    renames?: string;
  };

/** Those who have written it are missing where nobody has saved it since that is noted. */
type StoredRoutine = Omit<Routine, "steps" | "pinned" | "updated_by" | "prompt_by" | "prompt_real" | "rules_by"> & {
  steps: string;
  pinned: number;
  updated_by: string | null;
  prompt_by: string | null;
  prompt_real: string | null;
  rules_by: string | null;
};

type Noted = Pick<StoredRoutine, "id" | "last_run" | "prompt_read" | "prompt_real">;

function read(row: StoredRoutine): Routine {
  const updated_by = row.updated_by ?? row.created_by;
  // Either may have written it: an AI's words must not pass for the user's.
  const writer = row.created_by === "user" ? updated_by : row.created_by;
  return {
    ...row,
    steps: JSON.parse(row.steps),
    pinned: row.pinned === 1,
    updated_by,
    prompt_by: row.prompt_by ?? writer,
    prompt_real: JSON.parse(row.prompt_real ?? "[]"),
    rules_by: row.rules_by ?? writer,
  };
}

const TABLE: UndoableTable = {
  name: "routines",
  key: "id",
  shared: [
    ...["name", "steps", "rules", "pinned", "created_by", "updated_by", "created_at", "updated_at"],
    ...["prompt_by", "prompt_client", "rules_by"],
  ],
};

/** Named set-ups of the window, shared by all accounts. Names are told apart regardless of the case of ASCII letters. */
export class RoutineStore {
  readonly #db: Db;
  /** What the program has noted of each that was there before a change: it comes back with a routine that is put back. */
  readonly #noted = new Map<number, Noted>();

  constructor(file: string) {
    this.#db = openDb(file);
    this.#db.exec(`CREATE TABLE IF NOT EXISTS routines (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      name TEXT NOT NULL UNIQUE COLLATE NOCASE,
      steps TEXT NOT NULL,
      rules TEXT,
      pinned INTEGER NOT NULL DEFAULT 0,
      created_by TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      last_run TEXT
    )`);
    const written = { prompt_by: "TEXT", prompt_client: "TEXT", rules_by: "TEXT" };
    addColumns(this.#db, "routines", { updated_by: "TEXT", ...written, prompt_read: "TEXT", prompt_real: "TEXT" });
  }

  list(): Routine[] {
    return sql<StoredRoutine>(this.#db, "SELECT * FROM routines ORDER BY pinned DESC, name").all().map(read);
  }

  get(name: string): Routine | undefined {
    const row = sql<StoredRoutine>(this.#db, "SELECT * FROM routines WHERE name = ?").get(name.trim());
    return row && read(row);
  }

  /** Replaces the routine of that name, when there is one. `client`: what its author calls itself. */
  save(input: RoutineInput, author: string, client?: string, now = new Date()): Routine {
    const name = input.name.trim().replace(/\s+/g, " ");
    if (!name || name.length > MAX_ROUTINE_NAME) {
      throw refuse("name_length", { what: "routine", most: MAX_ROUTINE_NAME });
    }
    const steps = routineSteps.parse(input.steps).map(tidy);
    const problem = stepsProblem(steps);
    if (problem) throw unfit(problem);

    const namesake = this.get(name);
    const old = input.renames === undefined ? namesake : this.get(input.renames);
    if (!old && input.renames !== undefined) throw refuse("routine_gone", { name: input.renames });
    if (namesake && namesake.id !== old?.id) throw refuse("routine_exists", { name: namesake.name });
    const { n } = sql<{ n: number }>(this.#db, "SELECT count(*) AS n FROM routines").get()!;
    if (!old && n >= MAX_ROUTINES) throw refuse("routines_full", { most: MAX_ROUTINES });
    const { pinned = old?.pinned } = input;
    const rules = (input.rules === undefined ? old?.rules : input.rules)?.trim().slice(0, MAX_RULES) || null;
    const by = { prompt_by: author, prompt_client: client ?? null, rules_by: author };
    if (old && promptIn(old.steps) === promptIn(steps)) {
      by.prompt_by = old.prompt_by;
      by.prompt_client = old.prompt_client;
    }
    if (old && old.rules === rules) by.rules_by = old.rules_by;
    const saved = sql<StoredRoutine>(
      this.#db,
      old
        ? `UPDATE routines SET name = @name, steps = @steps, rules = @rules, pinned = @pinned,
           updated_by = @author, updated_at = @at,
           prompt_by = @prompt_by, prompt_client = @prompt_client, rules_by = @rules_by
           WHERE id = @id RETURNING *`
        : `INSERT INTO routines (name, steps, rules, pinned, created_by, updated_by, created_at, updated_at,
             prompt_by, prompt_client, rules_by)
           VALUES (@name, @steps, @rules, @pinned, @author, @author, @at, @at,
             @prompt_by, @prompt_client, @rules_by) RETURNING *`,
    ).get({
      ...(old && { id: old.id }),
      name,
      steps: JSON.stringify(steps),
      rules,
      pinned: pinned ? 1 : 0,
      ...by,
      author,
      at: now.toISOString(),
    })!;
    return read(saved);
  }

  ran(id: number, now = new Date()): void {
    sql(this.#db, "UPDATE routines SET last_run = ? WHERE id = ?").run(now.toISOString(), id);
  }

  /** Its user has read this request of an AI's, and wants it played; `real`: on this account, with real money. */
  promptRead({ id, prompt_read, prompt_real }: Routine, prompt: string, real: string | undefined): void {
    const accounts = new Set(prompt === prompt_read ? prompt_real : []);
    if (real !== undefined) accounts.add(real);
    const write = sql(this.#db, "UPDATE routines SET prompt_read = ?, prompt_real = ? WHERE id = ?");
    write.run(prompt, JSON.stringify([...accounts]), id);
  }

  #keepNoted(): void {
    const rows = sql<Noted>(this.#db, "SELECT id, last_run, prompt_read, prompt_real FROM routines").all();
    for (const noted of rows) this.#noted.set(noted.id, noted);
  }

  remove(name: string): boolean {
    this.#keepNoted();
    return sql(this.#db, "DELETE FROM routines WHERE name = ?").run(name.trim()).changes > 0;
  }

  snapshot(): StoredRow[] {
    return tableRows(this.#db, TABLE, null);
  }

  restore(rows: readonly StoredRow[], _account: unknown, after: readonly StoredRow[]): number {
    this.#keepNoted();
    const { put, gone } = restoreRows(this.#db, TABLE, null, rows, after);
    const write = sql(
      this.#db,
      `UPDATE routines SET last_run = @last_run, prompt_read = @prompt_read, prompt_real = @prompt_real
       WHERE id = @id`,
    );
    for (const noted of put.map(({ id }) => this.#noted.get(Number(id)))) if (noted) write.run(noted);
    return put.length + gone.length;
  }
}
