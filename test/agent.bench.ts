/*
 * Times three reads of a core whose database has been filled with many rows. Each measurement
 * fills one database file, connects a quiet terminal and returns a readable figure with a verdict
 * against its limit. CPU use is measured for the waits, the median duration for the other two.
 */
import { rmSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { buildDailyReport } from "../core/report/daily-report.ts";
import { MAX_ATTACHMENT, MAX_ATTACHMENTS } from "../core/store/context/records.ts";
import { closeDb, type Db, openDb, tx } from "../core/store/db.ts";
import { startCore } from "./core-runtime.ts";
import { asOwners } from "./owners-benches.ts";

/**
 * Must match the server and login of the terminal in `onFilled`, or the rows would belong to
 * another account than the connected one.
 */
const ACCOUNT = "Demo:1";
type Core = Awaited<ReturnType<typeof startCore>>;

/**
 * Goes in front of an INSERT ... SELECT and supplies the rows 1 to `count` as `i`.
 */
const numbers = (count: number) =>
  `WITH RECURSIVE rows (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM rows WHERE i < ${count})`;

/** Measures on a core whose `file` has been filled. Its terminal is quiet: it would be measured too. */
async function onFilled(
  file: "storeDb" | "auditDb",
  fill: (db: Db) => void,
  measure: (core: Core) => Promise<number>,
): Promise<number> {
  const core = await startCore();
  const db = openDb(core.rt.cfg[file]);
  try {
    // All rows go in as one transaction, before the terminal connects and the measuring starts.
    tx(db, () => fill(db));
    await core.terminal({ login: 1, server: "Demo", quoteEvery: 60_000 });
    return await measure(core);
  } finally {
    // The core and the second connection let go of the files before their folder is removed, even
    // when the measurement fails.
    await core.stop();
    closeDb(db);
    rmSync(core.folder, { recursive: true });
  }
}

async function median(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < 5; i++) {
    const start = performance.now();
    await work();
    times.push(performance.now() - start);
  }
  // The middle of five sorted times, so a slow first run or a single hiccup does not decide the
  // result.
  return times.sort((a, b) => a - b)[2];
}

async function waits() {
  const share = await onFilled(
    "storeDb",
    (db) =>
      db.exec(`${numbers(1_000_000)} INSERT INTO events (received_at, kind, source, event_time, data, account)
        SELECT '2026-01-05T10:00:00.000Z', 'alert', 'push', i, '{}', '${ACCOUNT}' FROM rows`),
    async (core) => {
      // Half of them also watch a price.
      const answers = Array.from({ length: 20 }, (_, i) =>
        core.call("wait_for_event", { timeout_seconds: 6, symbol: "XAUUSD", price_above: i % 2 ? 1e9 : undefined }),
      );
      // Leaves the cost of starting the waits out; about five of their six seconds remain to be
      // measured.
      await sleep(1000);
      const [before, start] = [process.cpuUsage(), performance.now()];
      await Promise.all(answers);
      const { user, system } = process.cpuUsage(before);
      // CPU time is in microseconds and the elapsed time in milliseconds, so dividing by 10 yields
      // percent: 100,000 µs over 5,000 ms is 2 %. It covers the whole process, not only the waits.
      return (user + system) / 10 / (performance.now() - start);
    },
  );
  return { figure: `${share.toFixed(1)} % of one core`, ok: share < 5 };
}

/**
 * `i % 100 + 1` deals the files out evenly over strategies 1 to 100. `hex` writes two characters
 * per byte, so a blob of half the maximum size fills an attachment completely.
 */
async function context() {
  const ms = await onFilled(
    "storeDb",
    (db) =>
      db.exec(`
        ${numbers(100)} INSERT INTO strategies (account, status, version, data, created_by, created_at, updated_at)
        SELECT '${ACCOUNT}', 'running', 1, json_object('name', 'Grid', 'rules', printf('%.3000c', 'r')), 'mcp', '', '' FROM rows;
        ${numbers(100 * MAX_ATTACHMENTS)}
        INSERT INTO strategy_files (strategy_id, version, name, kind, bytes, content, created_by, created_at)
        SELECT i % 100 + 1, 1, 'result-' || i, 'csv', ${MAX_ATTACHMENT}, hex(zeroblob(${MAX_ATTACHMENT / 2})), 'mcp', '' FROM rows;
      `),
    (core) =>
      median(async () => {
        const { strategies } = await core.call("get_agent_context");
        // Without this, a fill that went wrong would pass as a very fast answer.
        if (strategies[99].attachments.length !== MAX_ATTACHMENTS) throw new Error("the attachments are missing");
      }),
  );
  return { figure: `${ms.toFixed(0)} ms`, ok: ms < 50 };
}

/**
 * The rows lie 20 seconds apart and end now, so 100,000 of them reach back about 23 days, and the
 * day asked for lies within them.
 */
async function dailyReport() {
  const ms = await onFilled(
    "auditDb",
    (db) =>
      db.exec(`${numbers(100_000)} INSERT INTO audit (at, outcome, action, symbol, request, detail, account, source)
        SELECT strftime('%Y-%m-%dT%H:%M:%fZ', 'now', ((i - 100000) * 20) || ' seconds'), 'executed', 'open', 'XAUUSD',
          '{"side":"BUY","volume":0.1}', '{"result":{"order":1,"price":4000}}', '${ACCOUNT}', 'mcp' FROM rows`),
    // A day among the oldest rows: all that came since is passed over first.
    ({ rt }) =>
      median(async () => {
        const { actions } = await rt.withAccount(ACCOUNT, () => buildDailyReport(rt, 21));
        if (actions.length === 0) throw new Error("the day is missing");
      }),
  );
  return { figure: `${ms.toFixed(0)} ms`, ok: ms < 300 };
}

/**
 * `bound` is only text; the limit that decides is in the `ok` of each function, so change both
 * together.
 */
export const benches = asOwners([
  { what: "20 waits at once over a million events", bound: "under 5 % of one core", run: waits },
  { what: "get_agent_context with 100 strategies of 40 full attachments", bound: "under 50 ms", run: context },
  { what: "the daily report over 100,000 audit rows", bound: "under 300 ms", run: dailyReport },
]);
