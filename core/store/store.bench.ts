import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { AuditLog } from "./audit.ts";
import { openDb, tx } from "./db.ts";
import { EventStore } from "./events.ts";

const ROWS = 1_000_000;
const BOUND_MS = 20;
const ACCOUNTS = ["Broker-Live:12345678", "Broker-Live:87654321", "Other-Demo:5550001"];
const scope = () => ACCOUNTS[0];

/** Two of three rows belong to the first account; one in a thousand is an alert. */
function fill(file: string): void {
  const audit = new AuditLog(file, scope);
  const events = new EventStore(file, scope);
  const request = { action: "open", symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 2300.5, tp: 2350.5 };
  tx(openDb(file), () => {
    for (let i = 0; i < ROWS; i++) {
      const account = ACCOUNTS[Math.max(0, (i % 6) - 3)]!;
      const event = i % 1000 === 0 ? { event: "alert" } : { event: "deal", deal: i };
      events.addPushed({ ...event, symbol: "XAUUSD", volume: 0.1, price: 2300.5, profit: 12.5, time: i }, account);
      audit.record("previewed", { token: `token-${i}`, action: "open", symbol: "XAUUSD", request, account });
    }
  });
}

/** The slowest call counts: the first one is the user's too. */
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
    const events = new EventStore(file, scope);
    const audit = new AuditLog(file, scope);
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
    return { figure, ok: getEvents < BOUND_MS && getAuditLog < BOUND_MS };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

export const benches = [
  { what: "a million events and audit rows stored: the slowest read", bound: `under ${BOUND_MS} ms each`, run },
];
