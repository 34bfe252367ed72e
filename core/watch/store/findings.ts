import type { ExecutionMode } from "../../../shared/status.ts";
import {
  entryNow,
  type Finding,
  type FindingSize,
  type FindingStatus,
  finding,
  findingSize,
  MAX_CORRECTION_CHARS,
  type Rating,
  type Watch,
  type WatchFinding,
} from "../../../shared/watch.ts";
import { iso } from "../../iso.ts";
import { type Db, sql } from "../../store/db.ts";
import { readJson } from "../../store/json.ts";
import { type Log, MAX_SENTENCE, rowReader } from "./rows.ts";

const GOOD_EXAMPLES = 3;
/** An order leaves within two days of its finding, which holds for one at most. */
const LEAVES_WITHIN_MS = 2 * 86_400_000;
/** A no holds as long as the longest finding. */
const DECLINED_MS = 86_400_000;
const storedSize = findingSize.nullable();

interface Row extends Omit<WatchFinding, keyof Finding | "size" | "rating"> {
  data: string;
  sizing: string | null;
  rating: string | null;
}

const FINDINGS = `SELECT id, watch_id, round_id, account, data, status, status_note, ticket, lot, team_case, rating,
  rating_note, sizing, created_at, valid_until, declined_at, asks_first FROM watch_findings`;

const readFinding = ({ data, sizing, rating, ...row }: Row): WatchFinding => ({
  ...finding.parse(JSON.parse(data)),
  ...row,
  rating: rating === "good" || rating === "bad" ? rating : null,
  size: readJson(storedSize, sizing, null),
});

/** The entries that rounds proposed. A status changes only from the one that the caller names: never twice. */
export class Findings {
  readonly #db: Db;
  readonly #read: (rows: Row[]) => WatchFinding[];

  constructor(db: Db, log: Log) {
    this.#db = db;
    this.#read = rowReader("finding", readFinding, log);
  }

  add(watch: Watch, roundId: number, found: Finding, now: number): void {
    const { id, account } = watch;
    const status = entryNow(watch) === "ask" ? "waiting" : "new";
    sql(
      this.#db,
      `INSERT INTO watch_findings (watch_id, round_id, account, data, status, created_at, valid_until)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    ).run(id, roundId, account, JSON.stringify(found), status, iso(now), iso(now + found.valid_minutes * 60_000));
  }

  get(id: number | null): WatchFinding | undefined {
    return this.#where("id = ?", id)[0];
  }

  /** In the order of the report. */
  ofRound(roundId: number): WatchFinding[] {
    return this.#where("round_id = ? ORDER BY id", roundId);
  }

  /** Newest first, as are the lists of the board and of the examples. */
  of(watchId: number, limit: number): WatchFinding[] {
    return this.#where("watch_id = ? ORDER BY id DESC LIMIT ?", watchId, limit);
  }

  /** The account's newest, and every older one that may still become an order or whose order or position is open. */
  forBoard(account: string, limit: number): WatchFinding[] {
    return this.#where(
      `id IN (
        SELECT id FROM (SELECT id FROM watch_findings WHERE account = @account ORDER BY id DESC LIMIT @limit)
        UNION SELECT id FROM watch_findings WHERE status IN ('new', 'waiting', 'sending') AND account = @account
        UNION SELECT finding_id FROM watch_tickets WHERE account = @account AND closed_at IS NULL
      ) ORDER BY id DESC`,
      { account, limit },
    );
  }

  goodExamples(watchId: number): WatchFinding[] {
    return this.#where("watch_id = ? AND rating = 'good' ORDER BY id DESC LIMIT ?", watchId, GOOD_EXAMPLES);
  }

  /** Those that wait for their user's decision. */
  waiting(account: string | null): WatchFinding[] {
    return this.#where("status = 'waiting' AND account IS ?", account);
  }

  /** Those that somebody is at work on, or was when the program ended. */
  underWay(): WatchFinding[] {
    return this.#where("status IN ('new', 'sending')");
  }

  /** Those that nobody took up in time. */
  overdue(now: number): WatchFinding[] {
    return this.#where("status IN ('new', 'waiting') AND valid_until <= ?", iso(now));
  }

  /** Those made `from` then on last until it is as much later by the computer's clock, which was set. */
  moveTimes(by: number, from: number): void {
    const found = this.#where("status IN ('new', 'waiting') AND created_at >= ?", iso(from));
    const text = "UPDATE watch_findings SET created_at = ?, valid_until = ? WHERE id = ?";
    for (const { id, created_at, valid_until } of found) {
      sql(this.#db, text).run(...[created_at, valid_until].map((at) => iso(Date.parse(at) + by)), id);
    }
  }

  /** What counts towards the watch's limit: its own orders, and the findings that it has handed to the team. */
  entriesSince(watchId: number, since: number, mode: ExecutionMode): number {
    return this.ordersSince(watchId, since, mode) + this.casesSince(watchId, since).length;
  }

  /**
   * Counts the orders by when they left, which may be the day after they were found; also those whose fate is unknown.
   * What was practised uses up no real entry.
   */
  ordersSince(watchId: number, since: number, mode: ExecutionMode): number {
    // Older rows don't tell when their orders left.
    return sql<{ n: number }>(
      this.#db,
      `SELECT count(*) AS n FROM watch_findings INDEXED BY watch_findings_at WHERE watch_id = ? AND created_at >= ?
       AND coalesce(left_at, created_at) >= ? AND (status IN ('sent', ?) OR (status = 'sending' AND lot IS NOT NULL))`,
    ).get(watchId, iso(since - LEAVES_WITHIN_MS), iso(since), mode === "LIVE" ? "sent" : "dry_run")!.n;
  }

  /** The team's cases that its findings have become. */
  casesSince(watchId: number, since: number): number[] {
    return sql<{ team_case: number }>(
      this.#db,
      `SELECT team_case FROM watch_findings INDEXED BY watch_findings_handed WHERE watch_id = ? AND created_at >= ?
       AND status = 'handed'`,
    )
      .all(watchId, iso(since))
      .map(({ team_case }) => team_case);
  }

  ofCase(watchId: number, teamCase: number): WatchFinding | undefined {
    return this.#where("watch_id = ? AND status = 'handed' AND team_case = ?", watchId, teamCase)[0];
  }

  /** Answers false when another moved it first. What is left out stays as it is. */
  claimFinding(
    id: number,
    from: FindingStatus,
    to: FindingStatus,
    { note, ticket, teamCase }: { note?: string; ticket?: number; teamCase?: number } = {},
  ): boolean {
    const text = `UPDATE watch_findings SET status = ?, status_note = coalesce(?, status_note),
      ticket = coalesce(?, ticket), team_case = coalesce(?, team_case) WHERE id = ? AND status = ?`;
    const sentence = note?.slice(0, MAX_SENTENCE) ?? null;
    return sql(this.#db, text).run(to, sentence, ticket ?? null, teamCase ?? null, id, from).changes > 0;
  }

  /** Notes the order that leaves now, and the broker's time; without `order`, that nothing left after all. */
  setFindingSize(id: number, order?: { lot: number; size: FindingSize | null; serverTime: number; now: number }): void {
    const text = "UPDATE watch_findings SET lot = ?, sizing = ?, server_time = ?, left_at = ? WHERE id = ?";
    const size = order?.size ? JSON.stringify(order.size) : null;
    sql(this.#db, text).run(order?.lot ?? null, size, order?.serverTime ?? null, order ? iso(order.now) : null, id);
  }

  /** The broker's time before its order left. */
  leftAfter(id: number): number | undefined {
    const text = "SELECT server_time FROM watch_findings WHERE id = ?";
    return sql<{ server_time: number | null }>(this.#db, text).get(id)?.server_time ?? undefined;
  }

  /** For how many seconds its order may wait, once that has left. */
  waitsFor(id: number): number {
    const text = `SELECT unixepoch(valid_until) - unixepoch(coalesce(left_at, created_at)) AS seconds FROM watch_findings
      WHERE id = ?`;
    return sql<{ seconds: number }>(this.#db, text).get(id)?.seconds ?? Number.POSITIVE_INFINITY;
  }

  /** Its user has said no to it; null when that turns out not to be so. */
  decline(id: number | null, at: string | null): void {
    sql(this.#db, "UPDATE watch_findings SET declined_at = ? WHERE id = ?").run(at, id);
  }

  declineCase(teamCase: number, now: number): void {
    const text = "UPDATE watch_findings SET declined_at = ? WHERE status = 'handed' AND team_case = ?";
    sql(this.#db, text).run(iso(now), teamCase);
  }

  /** What the watch's user has lately said no to, newest first. */
  declined(watchId: number, now: number): WatchFinding[] {
    return this.#where("watch_id = ? AND declined_at >= ? ORDER BY declined_at DESC", watchId, iso(now - DECLINED_MS));
  }

  /** Those of them that were about the same as this one: an AI never words its reason twice alike. */
  declinedLike({ watch_id, symbol, side }: WatchFinding, now: number): WatchFinding[] {
    return this.declined(watch_id, now).filter((one) => one.symbol === symbol && one.side === side);
  }

  /** It waits for its user, though its watch enters by itself. `why`: for them. */
  askFirst(id: number, from: "new" | "sending", why: string): void {
    const text = "UPDATE watch_findings SET status = 'waiting', asks_first = ? WHERE id = ? AND status = ?";
    sql(this.#db, text).run(why, id, from);
  }

  noteFinding(id: number, note: string): void {
    sql(this.#db, "UPDATE watch_findings SET status_note = ? WHERE id = ?").run(note.slice(0, MAX_SENTENCE), id);
  }

  /** Null takes the verdict back, and its note with it. */
  rateFinding(id: number, rating: Rating | null, note = ""): void {
    const sentence = (rating && note.trim().slice(0, MAX_CORRECTION_CHARS)) || null;
    sql(this.#db, "UPDATE watch_findings SET rating = ?, rating_note = ? WHERE id = ?").run(rating, sentence, id);
  }

  /** The rule that the user gave with this bad call, unless they gave it with another one too. */
  ownRule({ id, watch_id, rating, rating_note: rule }: WatchFinding): string | null {
    const others = this.#where("watch_id = ? AND id != ? AND rating = 'bad' AND rating_note = ?", watch_id, id, rule);
    return rating === "bad" && others.length === 0 ? rule : null;
  }

  /** The user has deleted this rule: the AI isn't told it with the bad calls either. */
  forgetRule(watchId: number, rule: string): void {
    const text =
      "UPDATE watch_findings SET rating_note = NULL WHERE watch_id = ? AND rating = 'bad' AND rating_note = ?";
    sql(this.#db, text).run(watchId, rule);
  }

  #where(condition: string, ...values: unknown[]): WatchFinding[] {
    return this.#read(sql<Row>(this.#db, `${FINDINGS} WHERE ${condition}`).all(...values));
  }
}
