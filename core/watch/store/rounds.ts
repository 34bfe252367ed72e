import { z } from "zod";
import { type RoundUsage, roundUsage, type WatchRound } from "../../../shared/watch.ts";
import { iso } from "../../iso.ts";
import { type Db, sql } from "../../store/db.ts";
import { readJson } from "../../store/json.ts";
import { MAX_SENTENCE } from "./rows.ts";
import { newestOfAccount } from "./tables.ts";

type Row = Omit<WatchRound, "usage" | "used"> & { usage: string | null; used: string | null };
interface Spent {
  rounds: number;
  tokens: number;
  cost_usd: number;
  service: string | null;
}

interface RoundEnd {
  /** The numbers of the corrections that it followed. */
  used?: number[];
  /** What kept its AI from working; "other" may pass by itself. */
  fault?: string | null;
}

interface StuckAi {
  /** When the first round failed. */
  since: string;
  why: string;
  /** It has come to that, or to another fault, with the last round. */
  isNew: boolean;
}

interface RoundSpent {
  model: string;
  tokens: number;
  cost_usd: number;
  ms: number;
  usage?: RoundUsage;
  /** None for Claude. */
  service?: string;
}

const AVERAGED = 200;
const numbers = z.array(z.number());
const storedUsage = roundUsage.nullable();

/** The rounds in which a watch's AI couldn't work, since one last went well. */
const FAILED = `FROM watch_rounds WHERE watch_id = @watchId AND fault IS NOT NULL AND id > coalesce(
  (SELECT id FROM watch_rounds WHERE watch_id = @watchId AND status = 'done' ORDER BY id DESC LIMIT 1), 0)`;

const ROUNDS = `SELECT id, watch_id, at, status, summary, model, tokens, cost_usd, ms, usage, used, service,
  (SELECT count(*) FROM watch_findings WHERE round_id = watch_rounds.id) AS findings,
  (SELECT count(*) FROM watch_actions WHERE round_id = watch_rounds.id) AS actions
  FROM watch_rounds`;

/** Every round of every watch, whether the AI was asked or not. A watch has at most one that runs. */
export class Rounds {
  readonly #db: Db;

  constructor(db: Db) {
    this.#db = db;
  }

  begin(watchId: number, now: number): WatchRound | undefined {
    return this.running(watchId) ? undefined : this.#add(watchId, "running", "", now);
  }

  skip(watchId: number, why: string, now: number): void {
    this.#add(watchId, "skipped", why, now);
  }

  get(id: number): WatchRound | undefined {
    return this.#where("id = ?", id)[0];
  }

  running(watchId: number): WatchRound | undefined {
    return this.#where("watch_id = ? AND status = 'running'", watchId)[0];
  }

  allRunning(): WatchRound[] {
    return this.#where("status = 'running'");
  }

  /** Newest first, as is the account's list. */
  of(watchId: number, limit: number): WatchRound[] {
    return this.#where("watch_id = ? ORDER BY id DESC LIMIT ?", watchId, limit);
  }

  recentRounds(account: string, limit: number): WatchRound[] {
    return this.#where(`id IN (${newestOfAccount("watch_rounds")}) ORDER BY id DESC`, { account, limit });
  }

  /** Answers whether it was still running. */
  end(id: number, status: "done" | "failed", summary: string, { used = [], fault = null }: RoundEnd = {}): boolean {
    const text =
      "UPDATE watch_rounds SET status = ?, summary = ?, used = ?, fault = ? WHERE id = ? AND status = 'running'";
    const followed = used.length > 0 ? JSON.stringify(used) : null;
    return sql(this.#db, text).run(status, summary.slice(0, MAX_SENTENCE), followed, fault, id).changes > 0;
  }

  /** Why the watch's AI can't work. One round alone may fail for what has passed by the next. */
  stuck(watchId: number): StuckAi | undefined {
    const failed = <Row>(columns: string, order: string) => sql<Row>(this.#db, `SELECT ${columns} ${FAILED} ${order}`);
    const newest = failed<{ summary: string; fault: string }>("summary, fault", "ORDER BY id DESC LIMIT 3");
    const [last, before, earlier] = newest.all({ watchId });
    if (!last || (last.fault === "other" && !before)) return undefined;
    const isNew =
      last.fault === "other" ? before.fault === "other" && earlier?.fault !== "other" : before?.fault !== last.fault;
    const { at: since } = failed<{ at: string }>("at", "ORDER BY id LIMIT 1").get({ watchId })!;
    return { since, why: last.summary, isNew };
  }

  /** Ends the rounds that an earlier run of the program left running; answers how many. */
  failStale(why: string): number {
    return sql(this.#db, "UPDATE watch_rounds SET status = 'failed', summary = ? WHERE status = 'running'").run(why)
      .changes;
  }

  setUsage(id: number, spent: RoundSpent) {
    const { model, tokens, cost_usd, ms, usage, service = null } = spent;
    const text =
      "UPDATE watch_rounds SET model = ?, tokens = ?, cost_usd = ?, ms = ?, usage = ?, service = ? WHERE id = ?";
    const parts = usage ? JSON.stringify(usage) : null;
    sql(this.#db, text).run(model, Math.round(tokens), cost_usd, Math.round(ms), parts, service, id);
  }

  /** What one of the watch's latest rounds costs, by model; those of the service that answered the last one. */
  averages(watchId: number): Record<string, Spent> {
    const rows = sql<Spent & { model: string }>(
      this.#db,
      `WITH latest AS (
         SELECT id, model, tokens, cost_usd, service FROM watch_rounds
         WHERE watch_id = ? AND status IN ('done', 'failed') AND model IS NOT NULL AND tokens > 0
         ORDER BY id DESC LIMIT ${AVERAGED}
       )
       SELECT model, count(*) AS rounds, round(avg(tokens)) AS tokens, avg(cost_usd) AS cost_usd, service FROM latest
       WHERE service IS (SELECT service FROM latest ORDER BY id DESC LIMIT 1) GROUP BY model`,
    ).all(watchId);
    return Object.fromEntries(rows.map(({ model, ...spent }) => [model, spent]));
  }

  /** `asked` counts the rounds that had a session. */
  usage(watchId: number, since: number): { asked: number; skipped: number; tokens: number; cost_usd: number } {
    return sql<ReturnType<Rounds["usage"]>>(
      this.#db,
      `SELECT total(status != 'skipped') AS asked, total(status = 'skipped') AS skipped,
         total(tokens) AS tokens, total(cost_usd) AS cost_usd
       FROM watch_rounds WHERE watch_id = ? AND at >= ?`,
    ).get(watchId, iso(since))!;
  }

  #add(watchId: number, status: WatchRound["status"], summary: string, now: number): WatchRound | undefined {
    const text = "INSERT INTO watch_rounds (watch_id, at, status, summary) VALUES (?, ?, ?, ?)";
    const { lastInsertRowid } = sql(this.#db, text).run(watchId, iso(now), status, summary.slice(0, MAX_SENTENCE));
    return this.get(Number(lastInsertRowid));
  }

  #where(condition: string, ...values: unknown[]): WatchRound[] {
    return sql<Row>(this.#db, `${ROUNDS} WHERE ${condition}`)
      .all(...values)
      .map((row) => ({
        ...row,
        usage: readJson(storedUsage, row.usage, null),
        used: readJson(numbers, row.used, []),
      }));
  }
}
