/*
 * Sets up the tables of the watches, in a new database or in one that older code has filled. The
 * order matters: first the tables with their first columns, then the columns that came later, then
 * the indexes, some of which name those later columns. Old rows get values for some of the new
 * columns from what they already hold. The store runs all of this each time it opens its file, so
 * every step has to bear being repeated. The query at the end leans on the indexes by watch and
 * id.
 */
import { addColumns, type Db, hasColumn } from "../../store/db.ts";

/**
 * Round ids start at 1 and, by AUTOINCREMENT, are not given out twice. The store relies on that
 * when it takes each round up to the id in `outdated` as overtaken.
 */
export function makeTables(db: Db): void {
  // IF NOT EXISTS leaves a table that is there as it is. A column written into this text would
  // therefore never reach an older database, so later ones go through addColumns below.
  db.exec(`
    CREATE TABLE IF NOT EXISTS watches (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      account TEXT,
      name TEXT NOT NULL,
      config TEXT NOT NULL,
      enabled INTEGER NOT NULL,
      created_by TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      next_at TEXT,
      note TEXT,
      note_at TEXT
    );
    CREATE TABLE IF NOT EXISTS watch_rounds (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      watch_id INTEGER NOT NULL,
      at TEXT NOT NULL,
      status TEXT NOT NULL,
      summary TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS watch_findings (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      watch_id INTEGER NOT NULL,
      round_id INTEGER NOT NULL,
      account TEXT,
      data TEXT NOT NULL,
      status TEXT NOT NULL,
      status_note TEXT,
      ticket INTEGER,
      created_at TEXT NOT NULL,
      valid_until TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS watch_actions (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      watch_id INTEGER NOT NULL,
      round_id INTEGER NOT NULL,
      data TEXT NOT NULL,
      status TEXT NOT NULL,
      status_note TEXT,
      created_at TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS watch_tickets (
      watch_id INTEGER NOT NULL,
      ticket INTEGER NOT NULL,
      finding_id INTEGER,
      symbol TEXT NOT NULL,
      side TEXT NOT NULL,
      first_sl REAL NOT NULL,
      opened_at TEXT NOT NULL,
      closed_at TEXT,
      PRIMARY KEY (watch_id, ticket)
    )`);
  // SQLite adds a NOT NULL column to a table only with a default that isn't NULL.
  const count = "NOT NULL DEFAULT 0";
  // A watch from before these columns tells its results, and its `outdated` of 0 lies below every
  // round id, so none of its rounds counts as outdated.
  addColumns(db, "watches", {
    corrections: "TEXT",
    tell_results: "INTEGER NOT NULL DEFAULT 1",
    agreed: "TEXT",
    outdated: `INTEGER ${count}`,
    talk: "INTEGER",
  });
  // Older than that column.
  db.exec("UPDATE watches SET agreed = config WHERE agreed IS NULL AND (created_by = 'user' OR enabled = 1)");
  addColumns(db, "watch_rounds", {
    model: "TEXT",
    tokens: `INTEGER ${count}`,
    cost_usd: `REAL ${count}`,
    ms: `INTEGER ${count}`,
    usage: "TEXT",
    used: "TEXT",
    service: "TEXT",
    fault: "TEXT",
  });
  addColumns(db, "watch_findings", {
    lot: "REAL",
    team_case: "INTEGER",
    rating: "TEXT",
    rating_note: "TEXT",
    sizing: "TEXT",
    server_time: "INTEGER",
    left_at: "TEXT",
    declined_at: "TEXT",
    asks_first: "TEXT",
  });
  // Has to come before the two steps below, which read `levels`.
  addColumns(db, "watch_tickets", { account: "TEXT", outcome: "TEXT", levels: "TEXT" });
  // The check makes the filling happen once. A NULL in own_sl means something later on, as setOwn
  // can write it, and a second run would overwrite it. With a stop of 1.2 in `levels` and a
  // first_sl of 1.1 the row gets 1.2; without `levels` it gets 1.1.
  if (!hasColumn(db, "watch_tickets", "own_sl")) {
    addColumns(db, "watch_tickets", { own_sl: "REAL" });
    // Nobody noted who had moved the stops until then.
    db.exec("UPDATE watch_tickets SET own_sl = coalesce(json_extract(levels, '$.sl'), first_sl)");
  }
  if (!hasColumn(db, "watch_tickets", "own_price")) {
    addColumns(db, "watch_tickets", { own_price: "REAL", own_tp: "REAL" });
    // Takes the level last noted on the ticket, else the one in its finding, else 0. A ticket
    // whose finding is gone ends at 0 too, since the inner SELECT then gives NULL.
    const known = (seen: string, found: string) => `coalesce(json_extract(levels, '$.${seen}'),
      (SELECT json_extract(data, '$.${found}') FROM watch_findings WHERE id = watch_tickets.finding_id), 0)`;
    db.exec(`UPDATE watch_tickets SET own_price = ${known("price", "entry")}, own_tp = ${known("tp", "tp")}`);
  }
  // The board and the ticks query all the time: with these indexes none of their queries reads a whole table.
  db.exec(`
    CREATE INDEX IF NOT EXISTS watch_rounds_watch ON watch_rounds (watch_id, id);
    CREATE INDEX IF NOT EXISTS watch_rounds_at ON watch_rounds (watch_id, at);
    CREATE INDEX IF NOT EXISTS watch_rounds_running ON watch_rounds (watch_id, status) WHERE status = 'running';
    CREATE INDEX IF NOT EXISTS watch_findings_watch ON watch_findings (watch_id, id);
    CREATE INDEX IF NOT EXISTS watch_findings_at ON watch_findings (watch_id, created_at);
    CREATE INDEX IF NOT EXISTS watch_findings_round ON watch_findings (round_id);
    CREATE INDEX IF NOT EXISTS watch_findings_account ON watch_findings (account);
    CREATE INDEX IF NOT EXISTS watch_findings_status ON watch_findings (status);
    CREATE INDEX IF NOT EXISTS watch_findings_handed ON watch_findings (watch_id, created_at, team_case)
      WHERE status = 'handed';
    CREATE INDEX IF NOT EXISTS watch_findings_declined ON watch_findings (watch_id, declined_at)
      WHERE declined_at IS NOT NULL;
    CREATE INDEX IF NOT EXISTS watch_actions_watch ON watch_actions (watch_id, id);
    CREATE INDEX IF NOT EXISTS watch_actions_round ON watch_actions (round_id);
    CREATE INDEX IF NOT EXISTS watch_actions_new ON watch_actions (status) WHERE status = 'new';
    CREATE INDEX IF NOT EXISTS watch_tickets_account ON watch_tickets (account, closed_at);
    CREATE INDEX IF NOT EXISTS watch_tickets_watch ON watch_tickets (watch_id, closed_at);
    CREATE INDEX IF NOT EXISTS watch_tickets_finding ON watch_tickets (finding_id)`);
}

/**
 * The ids of the newest rows of an account's watches, merged from each watch's own newest; takes `limit` and `account`.
 * CROSS keeps SQLite from walking the long table first.
 */
export const newestOfAccount = (table: "watch_rounds" | "watch_actions") => `
  SELECT own.id FROM watches
  CROSS JOIN ${table} own ON own.id IN (SELECT id FROM ${table} WHERE watch_id = watches.id ORDER BY id DESC LIMIT @limit)
  WHERE watches.account IS @account ORDER BY own.id DESC LIMIT @limit`;
