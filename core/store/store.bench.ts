/*
 * Measures how long reads of events and of the audit log take once a million rows of each are
 * stored. The run fills a temporary database, opens the stores on it again, times a set of reads
 * for one account and for all, and compares the slowest of each kind with the bound. The folder is
 * removed at the end, also when a step throws.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { AuditLog } from "./audit.ts";
import { openDb, sql, tx } from "./db.ts";
import { EventStore } from "./events.ts";

const ROWS = 1_000_000;
const BOUND_MS = 20;
const ACCOUNTS = ["Broker-Live:12345678", "Broker-Live:87654321", "Other-Demo:5550001"];
/**
 * The account that counts as connected throughout, and so the one that reads without an account
 * ask for.
 */
const scope = () => ACCOUNTS[0];

/** Two of three rows belong to the first account; one event in a thousand is an alert. */
function fill(file: string): void {
  // Made for their tables alone: the inserts below write to these directly.
  new AuditLog(file, scope);
  new EventStore(file, scope);
  const db = openDb(file);
  // One transaction for both million-row inserts, so that SQLite doesn't commit row by row.
  tx(db, () => {
    // The stores make these again; a million rows go in much faster without them.
    const made = sql<{ type: string; name: string }>(db, "SELECT type, name FROM sqlite_master WHERE sql LIKE ?");
    for (const { type, name } of [...made.all("CREATE INDEX%"), ...made.all("CREATE TRIGGER%")])
      db.exec(`DROP ${type} ${name}`);
    // Remainders 0 to 3 give index 0, 4 gives 1 and 5 gives 2: four of six rows go to the first
    // account and one to each of the others.
    db.function("account_of", { deterministic: true }, (i: number) => ACCOUNTS[Math.max(0, (i % 6) - 3)]);
    const rows = `WITH RECURSIVE rows (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM rows WHERE i < ${ROWS})`;
    db.exec(`
      ${rows} INSERT INTO events (received_at, kind, source, dedupe, event_time, data, account)
      SELECT '2026-01-05T10:00:00.000Z', iif(i % 1000, 'deal', 'alert'), 'push', account_of(i) || '|deal:' || i, i,
        json_object('event', 'deal', 'deal', i, 'symbol', 'XAUUSD', 'volume', 0.1, 'price', 2300.5), account_of(i) FROM rows;
      ${rows} INSERT INTO audit (at, outcome, token, action, symbol, request, detail, account)
      SELECT '2026-01-05T10:00:00.000Z', 'previewed', 'token-' || i, 'open', 'XAUUSD',
        json_object('symbol', 'XAUUSD', 'side', 'BUY', 'volume', 0.1, 'sl', 2300.5), 'null', account_of(i) FROM rows;
    `);
  });
}

/** The slowest call counts, the first included: users wait for that one too. */
function slowest(calls: (() => unknown)[]): number {
  const times = calls.map((call) => {
    const started = performance.now();
    call();
    return performance.now() - started;
  });
  return Math.max(...times);
}

async function run(): Promise<{ figure: string; ok: boolean }> {
  const folder = mkdtempSync(join(tmpdir(), "zuv-bench-"));
  try {
    const file = join(folder, "store.sqlite");
    fill(file);
    // Opened again before the clock starts, so that rebuilding the indexes isn't part of a
    // measured read.
    const events = new EventStore(file, scope);
    const audit = new AuditLog(file, scope);
    // Each call counts and reads, as one request. Event times run from 1 to a million, so the last
    // call looks for alerts in the later half, over all accounts.
    const getEvents = slowest([
      ...[undefined, "deal", "alert"].map((kind) => () => [events.count(), events.recent({ kind, limit: 500 })]),
      () => [events.count(null), events.recent({ account: null, kind: "alert", sinceUnix: ROWS / 2, limit: 500 })],
    ]);
    const getAuditLog = slowest([
      () => audit.recent(200),
      () => audit.recent(200, ACCOUNTS[2]),
      () => audit.recent(200, null),
    ]);
    const figure = `get_events ${getEvents.toFixed(1)} ms, get_audit_log ${getAuditLog.toFixed(1)} ms`;
    // Both must stay under the bound; exactly 20 ms already fails.
    return { figure, ok: getEvents < BOUND_MS && getAuditLog < BOUND_MS };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

export const benches = [
  { what: "a million events and audit rows stored: the slowest read", bound: `under ${BOUND_MS} ms each`, run },
];
