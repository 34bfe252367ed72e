/*
 * Times two pieces of work, building the watch board and one tick of the watches' desk, against a
 * store that holds a long history. For each, onFilled starts a core of its own, saves fifty
 * watches, has fill() write past rounds, findings, actions and tickets in bulk SQL, and opens one
 * live order. The median of five runs must then stay under a limit.
 */
import { rmSync } from "node:fs";
import { closeDb, type Db, openDb, tx } from "../../core/store/db.ts";
import { startCore } from "../../test/core-runtime.ts";
import { asOwners } from "../../test/owners-benches.ts";
import { BOARD_SETTINGS, GOLD_BUY, goldWatch } from "../../test/watch-plan.ts";
import { watchBoard } from "./board.ts";

type Core = Awaited<ReturnType<typeof startCore>>;

/**
 * The label in onFilled spells out 500,000 and 50,000, so a changed count needs a changed label.
 */
const WATCHES = 50;
const ROUNDS = 500_000;
const FINDINGS = 50_000;

/** Every watch has had a round each five minutes up to now, and every tenth an order that has ended. */
function fill(db: Db, account: string): void {
  // Row i belongs to watch i % 50 + 1, so the watches must have the ids 1 to 50. Rounds lie 6 *
  // 500,000 / 500,000 = 6 seconds apart, which gives each of fifty watches one every 300 seconds;
  // the 50,000 findings lie 60 seconds apart and so span the same time. The last row falls on now.
  const rows = (
    count: number,
  ) => `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${count}),
    rows AS (SELECT i, i % ${WATCHES} + 1 AS watch, strftime('%Y-%m-%dT%H:%M:%fZ', 'now', ((i - ${count}) * ${(6 * ROUNDS) / count}) || ' seconds') AS at FROM numbers)`;
  const outcome = { kind: "tp", filled_at: null, closed_at: "", entry: 1, exit: 2, profit: 1, currency: "USD", r: 1 };
  db.exec(`${rows(ROUNDS)} INSERT INTO watch_rounds (watch_id, at, status, summary, model, tokens)
    SELECT watch, at, 'done', printf('%.200c', 'x'), 'haiku', 9000 FROM rows`);
  db.prepare(`${rows(FINDINGS)} INSERT INTO watch_findings (watch_id, round_id, account, data, status, ticket, created_at, valid_until)
    SELECT watch, i * 10, ?, ?, 'sent', i, at, at FROM rows`).run(account, JSON.stringify(GOLD_BUY));
  db.prepare(`${rows(FINDINGS)} INSERT INTO watch_actions (watch_id, round_id, data, status, created_at)
    SELECT watch, i * 10, ?, 'done', at FROM rows`).run(JSON.stringify({ do: "close", ticket: 1, reason: "Enough." }));
  db.prepare(`${rows(FINDINGS)} INSERT INTO watch_tickets (watch_id, ticket, finding_id, symbol, side, first_sl, opened_at, closed_at, account, outcome)
    SELECT watch, i, i, 'XAUUSD', 'buy', 1, at, at, ?, ? FROM rows`).run(account, JSON.stringify(outcome));
}

const onFilled = (what: string, limitMs: number, work: (rt: Core["rt"]) => unknown) => ({
  what: `${what}, of 500,000 rounds and 50,000 findings, actions and tickets`,
  bound: `< ${limitMs} ms`,
  async run() {
    const { rt, terminal, stop, folder } = await startCore();
    const db = openDb(rt.cfg.storeDb);
    try {
      const quiet = await terminal({ quoteEvery: 60_000 });
      const account = rt.active!;
      for (let n = 0; n < WATCHES; n++) rt.watches.save(account, `W${n}`, goldWatch(), "user", { enabled: true });
      // Comes after the saves, whose ids the rows name, and before findings.get(1), which reads a
      // row written here.
      tx(db, () => fill(db, account));
      const { ticket } = quiet.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 });
      rt.watches.tickets.addTicket(rt.watches.findings.get(1)!, ticket, Date.now());
      const times: number[] = [];
      for (let n = 0; n < 5; n++) {
        const start = performance.now();
        await work(rt);
        times.push(performance.now() - start);
      }
      // Sorted as numbers, since a plain sort compares text and puts 10 before 9. Index 2 is the
      // middle of five, so a single slow run doesn't decide.
      const median = times.sort((a, b) => a - b)[2];
      return { figure: `${median.toFixed(1)} ms`, ok: median < limitMs };
    } finally {
      // The folder goes last, once the core has stopped and the database is closed.
      await stop();
      closeDb(db);
      rmSync(folder, { recursive: true, force: true });
    }
  },
});

export const benches = asOwners([
  onFilled("the board of fifty watches", 150, (rt) => watchBoard(rt, BOARD_SETTINGS, null)),
  onFilled("a tick of the watches' desk", 50, (rt) => rt.watchDesk.tick()),
]);
