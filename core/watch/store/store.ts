import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { refuse } from "../../../shared/refusals/refusals.ts";
import type { TeamCase } from "../../../shared/team.ts";
import {
  entryNow,
  type Finding,
  looksAfter,
  MAX_CORRECTION_CHARS,
  MAX_CORRECTIONS,
  MAX_WATCH_NAME,
  MAX_WATCHES,
  type TicketAction,
  type TicketOutcome,
  type TicketWatch,
  type Watch,
  type WatchAction,
  type WatchConfig,
  type WatchFinding,
  type WatchTicket,
  watchConfig,
} from "../../../shared/watch.ts";
import { nextRound, scheduleProblem } from "../../../shared/watch-schedule.ts";
import { flat } from "../../desks/flat.ts";
import { iso } from "../../iso.ts";
import { type Db, openDb, sql, tx } from "../../store/db.ts";
import { readJson } from "../../store/json.ts";
import type { StoredRow } from "../../store/snapshot.ts";
import { outcomeOfCase, withCosts } from "../outcome.ts";
import { Actions } from "./actions.ts";
import { Findings } from "./findings.ts";
import { RemovedWatches } from "./removed.ts";
import { Rounds } from "./rounds.ts";
import { type Log, rowReader } from "./rows.ts";
import { makeTables } from "./tables.ts";
import { Tickets } from "./tickets.ts";

const RESULTS_TOLD = 10;
export const MAX_NOTE = 600;

interface Row extends Omit<Watch, "config" | "enabled" | "corrections" | "tell_results" | "agreed"> {
  config: string;
  enabled: number;
  corrections: string | null;
  tell_results: number;
  agreed: string | null;
  /** Its newest round when what its AI goes by was last changed. */
  outdated: number;
  /** The conversation in AI Chat that has written it last. */
  talk: number | null;
}

interface SaveOptions {
  enabled?: boolean;
  now?: number;
  /** The conversation in AI Chat that writes it. */
  talk?: number;
}

interface WatchReport {
  summary: string;
  findings: Finding[];
  actions: TicketAction[];
  note?: string;
  used?: number[];
}

/** A report as it was recorded, its lists in its own order. */
export interface StoredReport {
  watch: Watch;
  findings: WatchFinding[];
  actions: WatchAction[];
}

/** An entry that has ended, the watch's own or one that the team has made of its finding. */
export interface WatchResult {
  ticket: Pick<WatchTicket, "symbol" | "side" | "opened_at">;
  outcome: TicketOutcome;
  finding: WatchFinding | undefined;
}

/** The newest of these cases of the team that have ended with an order at the broker. */
type TradedCases = (ids: readonly number[], limit: number) => TeamCase[];

const texts = z.array(z.string());

const readWatch = ({ outdated: _, talk: _talk, ...row }: Row): Watch => ({
  ...row,
  config: watchConfig.parse(JSON.parse(row.config)),
  enabled: row.enabled === 1,
  corrections: readJson(texts, row.corrections, []),
  tell_results: row.tell_results !== 0,
  agreed: readJson(watchConfig, row.agreed, null),
});

/** What the AI of a round goes by. The rest of the settings counts as it is when something is carried out. */
const told = (config?: WatchConfig) => JSON.stringify([config?.brief, config?.symbols, config?.timeframe]);

const tidy = (name: string) => flat(name, Infinity);
const folded = (name: string) => tidy(name).toLowerCase();

function nextAt({ schedule, every_min }: WatchConfig, enabled: boolean, now: number): string | null {
  const next = enabled ? nextRound(schedule, every_min, now) : null;
  return next === null ? null : iso(next);
}

/** The watches of every account, and all that they did. */
export class WatchStore {
  readonly rounds: Rounds;
  readonly findings: Findings;
  readonly actions: Actions;
  readonly tickets: Tickets;
  readonly #db: Db;
  readonly #traded: TradedCases;
  readonly #removed: RemovedWatches;
  readonly #read: (rows: Row[]) => Watch[];

  constructor(file: string, log: Log, traded: TradedCases = () => []) {
    const db = openDb(file);
    makeTables(db);
    this.#db = db;
    this.#traded = traded;
    this.#read = rowReader("watch", readWatch, log);
    this.rounds = new Rounds(db);
    this.findings = new Findings(db, log);
    this.actions = new Actions(db, log);
    this.tickets = new Tickets(db);
    this.#removed = new RemovedWatches(db);
  }

  list(account: string): Watch[] {
    return this.#where("account = ? ORDER BY name COLLATE NOCASE", account);
  }

  switchedOn(): Watch[] {
    return this.#where("enabled = 1");
  }

  /** Those that are on and that this conversation in AI Chat has written. `since`: its number may have been another's before. */
  ofTalk(talk: number, since: string): Watch[] {
    return this.#where("enabled = 1 AND talk = ? AND updated_at >= ?", talk, since);
  }

  /** Soonest first. */
  due(now: number): Watch[] {
    return this.#where("enabled = 1 AND next_at <= ? ORDER BY next_at", iso(now));
  }

  get(id: number): Watch | undefined {
    return this.#where("id = ?", id)[0];
  }

  byName(account: string, name: string): Watch | undefined {
    return this.list(account).find((watch) => folded(watch.name) === folded(name));
  }

  /** Adds a watch, or changes the one of that name, even if that could not be read. A new one is off at first. */
  save(account: string, given: string, config: WatchConfig, by: string, options: SaveOptions) {
    const name = tidy(given);
    if (!name || name.length > MAX_WATCH_NAME) throw refuse("watch_name_length", { most: MAX_WATCH_NAME });
    const problem = scheduleProblem(config.schedule);
    if (problem) throw refuse("watch_without_times", { rule: problem });
    const rows = sql<Row>(this.#db, "SELECT * FROM watches WHERE account = ?").all(account);
    const found = rows.find((row) => folded(row.name) === folded(name));
    if (!found && rows.length >= MAX_WATCHES) throw refuse("watches_full", { most: MAX_WATCHES });
    const { enabled = found?.enabled === 1, now = Date.now(), talk = null } = options;
    if (found && told(this.get(found.id)?.config) !== told(config)) this.#outdate(found.id);
    const saved = sql<Row>(
      this.#db,
      `INSERT INTO watches (id, account, name, config, enabled, created_by, created_at, updated_at, next_at, agreed, talk)
       VALUES (@id, @account, @name, @config, @enabled, @by, @at, @at, @next, iif(@by = 'user', @config, NULL), @talk)
       ON CONFLICT (id) DO UPDATE SET name = @name, config = @config, enabled = @enabled, updated_at = @at, next_at = @next,
         agreed = coalesce(excluded.agreed, agreed), talk = coalesce(excluded.talk, talk)
       RETURNING *`,
    ).get({
      ...{ id: found?.id ?? null, account, name, by, at: iso(now), talk },
      config: JSON.stringify(config),
      enabled: Number(enabled),
      next: nextAt(config, enabled, now),
    });
    return readWatch(saved!);
  }

  setEnabled(watch: Watch, enabled: boolean, now: number): Watch {
    const [next_at, updated_at] = [nextAt(watch.config, enabled, now), iso(now)];
    // Only its user switches a watch on.
    const change = `enabled = ?, next_at = ?, updated_at = ?${enabled ? ", agreed = config" : ""}`;
    this.#set(watch.id, change, Number(enabled), next_at, updated_at);
    return { ...watch, enabled, next_at, updated_at, ...(enabled && { agreed: watch.config }) };
  }

  /** Its user wants to be asked before each of its orders. */
  askFirst({ id, config }: Watch, now: number): void {
    const asking = JSON.stringify({ ...config, entry: "ask" } satisfies WatchConfig);
    this.#set(id, "config = ?, agreed = ?, updated_at = ?", asking, asking, iso(now));
  }

  /** Sets the time of the next round, counted from now, so that missed rounds are not made up for. */
  advance(id: number, now: number): void {
    const watch = this.get(id);
    if (watch) this.#set(id, "next_at = ?", nextAt(watch.config, watch.enabled, now));
  }

  /** After the clock was set back: no watch waits longer than its schedule says. */
  followClock(now: number): void {
    for (const { id, config, next_at } of this.switchedOn()) {
      const next = nextAt(config, true, now);
      if (next && next_at && next < next_at) this.#set(id, "next_at = ?", next);
    }
  }

  setCorrections(id: number, list: readonly string[]): void {
    const kept = list.map((text) => flat(text, MAX_CORRECTION_CHARS)).filter(Boolean);
    if (kept.length > MAX_CORRECTIONS) {
      throw refuse("corrections_full", { most: MAX_CORRECTIONS });
    }
    const before = this.get(id)?.corrections ?? [];
    if (JSON.stringify(before) !== JSON.stringify(kept)) this.#outdate(id);
    this.together(() => {
      this.#set(id, "corrections = ?", JSON.stringify(kept));
      for (const rule of before) if (!kept.includes(rule)) this.findings.forgetRule(id, rule);
    });
  }

  /** Whether the user has changed what that round's AI went by. What it decided isn't carried out. */
  isOutdated({ watch_id, round_id }: Pick<WatchFinding, "watch_id" | "round_id">): boolean {
    const row = sql<Pick<Row, "outdated">>(this.#db, "SELECT outdated FROM watches WHERE id = ?").get(watch_id);
    return round_id <= (row?.outdated ?? 0);
  }

  setTellResults(id: number, on: boolean): void {
    this.#set(id, "tell_results = ?", Number(on));
  }

  remove(id: number): void {
    this.together(() => this.#removed.take(id));
  }

  /** What is written of the account's watches by their user or an AI, and not by their rounds. */
  snapshot(account: string): StoredRow[] {
    const text = "SELECT id, name, config, enabled, created_by, updated_at, agreed FROM watches WHERE account = ?";
    return sql<StoredRow>(this.#db, text).all(account);
  }

  /**
   * Makes the watches what they were `before` a piece of work that left them as `after`, and answers how many. What has changed
   * since stays, and so does a removed one whose name another has by now.
   */
  restore(before: readonly StoredRow[], account: string, after: readonly StoredRow[]): number {
    const now = this.snapshot(account);
    const find = (rows: readonly StoredRow[], id: StoredRow["id"]) => rows.find((row) => row.id === id);
    const isLeft = ({ id }: StoredRow) => isDeepStrictEqual(find(now, id), find(after, id));
    const added = after.filter((row) => !find(before, row.id) && isLeft(row));
    return this.together(() => {
      for (const { id } of added) this.remove(Number(id));
      const back = before.filter(isLeft).filter((row) => this.#putBack(row, account));
      return added.length + back.length;
    });
  }

  /** Ends a running round with all that it reported, or with nothing of it. */
  report(
    roundId: number,
    { summary, findings, actions, note = "", used = [] }: WatchReport,
    now: number,
  ): StoredReport {
    const round = this.rounds.get(roundId);
    if (round?.status !== "running") throw refuse("round_reported");
    const watch = this.get(round.watch_id);
    if (!watch) throw new Error("the watch of this round is gone");
    if (this.isOutdated({ watch_id: watch.id, round_id: roundId })) throw refuse("round_outdated");
    return this.together(() => {
      for (const found of findings) this.findings.add(watch, roundId, found, now);
      for (const action of actions) this.actions.add(watch.id, roundId, action, now);
      if (note.trim()) this.#set(watch.id, "note = ?, note_at = ?", note.trim().slice(0, MAX_NOTE), iso(now));
      const followed = watch.corrections.map((_, index) => index + 1).filter((number) => used.includes(number));
      this.rounds.end(roundId, "done", summary, { used: followed });
      return { watch, findings: this.findings.ofRound(roundId), actions: this.actions.ofRound(roundId) };
    });
  }

  /** What the watch that has opened this order or position does by itself; nothing once that is closed. */
  ofTicket(account: string, ticket: number): TicketWatch | undefined {
    const own = this.tickets.openTickets(account).find((one) => one.ticket === ticket);
    const watch = own && this.get(own.watch_id);
    if (!watch) return undefined;
    const { name, enabled } = watch;
    return { name, movesStop: looksAfter(watch) && own.own_sl !== null, enters: enabled && entryNow(watch) === "auto" };
  }

  /** The latest closed first. */
  results(watchId: number): WatchResult[] {
    const own = this.tickets.settled(watchId, RESULTS_TOLD).flatMap((ticket) => {
      const finding = this.findings.get(ticket.finding_id);
      return ticket.outcome ? { ticket, outcome: withCosts(ticket.outcome, finding), finding } : [];
    });
    const byTeam = this.#traded(this.findings.casesSince(watchId, 0), RESULTS_TOLD).flatMap((one) => {
      const finding = this.findings.ofCase(watchId, one.id);
      const outcome = outcomeOfCase(one);
      if (!finding || !outcome) return [];
      const { symbol, side, created_at } = finding;
      return { ticket: { symbol, side, opened_at: one.execution?.sent_at ?? created_at }, outcome, finding };
    });
    if (byTeam.length === 0) return own;
    const endedAt = ({ outcome }: WatchResult) => Date.parse(outcome.closed_at);
    return [...own, ...byTeam].sort((a, b) => endedAt(b) - endedAt(a)).slice(0, RESULTS_TOLD);
  }

  /** All of these writes, or none. */
  together<T>(writes: () => T): T {
    return tx(this.#db, writes);
  }

  #outdate(id: number): void {
    const newest = this.rounds.of(id, 1).at(0);
    if (newest) this.#set(id, "outdated = ?", newest.id);
  }

  #putBack(row: StoredRow, account: string): boolean {
    const { name, config: text, enabled, created_by, updated_at, agreed } = row;
    const id = Number(row.id);
    const config = watchConfig.parse(JSON.parse(String(text)));
    if (![undefined, id].includes(this.byName(account, String(name))?.id)) return false;
    if (!this.get(id)) this.#removed.bringBack(id);
    if (told(this.get(id)?.config) !== told(config)) this.#outdate(id);
    const written = "name = ?, config = ?, enabled = ?, created_by = ?, updated_at = ?, agreed = ?, next_at = ?";
    const next = nextAt(config, enabled === 1, Date.now());
    this.#set(id, written, name, text, enabled, created_by, updated_at, agreed, next);
    return true;
  }

  #set(id: number, change: string, ...values: unknown[]): void {
    sql(this.#db, `UPDATE watches SET ${change} WHERE id = ?`).run(...values, id);
  }

  #where(condition: string, ...values: unknown[]): Watch[] {
    return this.#read(sql<Row>(this.#db, `SELECT * FROM watches WHERE ${condition}`).all(...values));
  }
}
