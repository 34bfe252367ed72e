import { changedMeanwhile } from "../../core/watch/job.ts";
import { WATCH_TOOLS, watchSource } from "../../core/watch/seat.ts";
import type { WatchStore } from "../../core/watch/store/store.ts";
import { MODEL_OK } from "../../shared/ai-clients.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Language } from "../../shared/settings.ts";
import type { Watch } from "../../shared/watch.ts";
import type { SessionFailure } from "../seats/failure.ts";
import type { DeskSession } from "../seats/session.ts";
import type { DeskSessions } from "../seats/sessions.ts";
import { type Accounts, type Standing, standingLines } from "../seats/standing.ts";
import { briefFor, ROUND_MINUTES, SYSTEM_PROMPT } from "./brief.ts";

/** A session may go on so long after its report: only its last line tells what it cost. */
const GRACE_MS = 20_000;
const TRANSCRIPTS = { keep: 400, days: 7, pruneEvery: 50 };

export interface WatchRoundEvent {
  /** "changed": its user has changed what its AI went by, and nothing of it was recorded. */
  kind: "report" | "failed" | "quota" | "changed";
  watchId: number;
}

export interface RoundSessionsOptions {
  watches: WatchStore;
  context: Standing;
  accounts: Accounts;
  sessions: DeskSessions;
  language: () => Language;
  /** Whether this account's terminal is connected. */
  reaches: (account: string | null) => boolean;
  /** A session has ended, and not with the program. */
  onEvent: (event: WatchRoundEvent) => void;
  now: () => number;
  log: (...words: string[]) => void;
}

interface WatchSession {
  roundId: number;
  model: string;
  session: DeskSession;
  /** When its round was first seen to be over. */
  reported?: number;
}

const appClosed = () => t("Aplikasi ditutup saat putaran ini berjalan.");
const noReport = () => t("Sesi AI berakhir tanpa melaporkan hasil.");
const noTerminal = () => t("Sesi AI berakhir tanpa melaporkan hasil, karena MT5 tidak terhubung.");

/**
 * Why a session failed, and whether that was its AI's fault. A reason in its last words counts for more than that its time
 * ran out.
 */
function watchFailure(
  { kind, reason }: SessionFailure,
  { killed, changed, away }: { killed?: string; changed: boolean; away: boolean },
): { why: string; fault?: SessionFailure["kind"] } {
  if (killed === "app closing") return { why: appClosed() };
  if (kind === "old") {
    const why = t("Versi Claude Code di komputer ini terlalu lama untuk Pantau. Perbarui Claude Code.");
    return { why, fault: kind };
  }
  if (kind !== "other") return { why: reason, fault: kind };
  if (changed) return { why: changedMeanwhile() };
  // It can neither read the market nor report what is to be traded there.
  if (away) return { why: noTerminal() };
  return { why: killed === "time" ? t("AI tidak selesai dalam batas waktu putaran.") : noReport(), fault: kind };
}

/** The sessions of the rounds that run, at most one a watch. No round stays running without its session. */
export class RoundSessions {
  readonly #options: RoundSessionsOptions;
  readonly #byWatch = new Map<number, WatchSession>();
  #ended = 0;

  constructor(options: RoundSessionsOptions) {
    this.#options = options;
  }

  get running(): number {
    return this.#byWatch.size;
  }

  has(watchId: number): boolean {
    return this.#byWatch.has(watchId) || this.#options.watches.rounds.running(watchId) !== undefined;
  }

  /** Clears what an earlier run left. */
  prepare(): void {
    const { watches, sessions, log } = this.#options;
    const stale = watches.rounds.failStale(appClosed());
    if (stale > 0) log(`${stale} round(s) ended with the last run`);
    sessions.prepare();
    sessions.prune(TRANSCRIPTS);
  }

  open(watch: Watch): void {
    const { watches, context, accounts, sessions, language, now, log } = this.#options;
    const { id, account, config } = watch;
    const [standing, wishes] = [standingLines(context, accounts, account), context.wishes()];
    const brief = briefFor(watches, watch, { now: now(), language: language(), standing });
    const round = account && watches.rounds.begin(id, now());
    if (!account || !round) return;
    const model = MODEL_OK.test(config.model.trim()) ? config.model.trim() : "haiku";
    const session = sessions.open({
      name: `${id}-${round.id}`,
      transcript: String(round.id),
      seat: { source: watchSource(id), account, tools: WATCH_TOOLS, wishes },
      model,
      systemPrompt: SYSTEM_PROMPT,
      brief,
      minutes: ROUND_MINUTES,
      onEnd: ({ exitCode, failure }, session) =>
        this.#finish(id, { roundId: round.id, model, session }, failure, exitCode),
    });
    this.#byWatch.set(id, { roundId: round.id, model, session });
    log(`round ${round.id} of watch ${id} began (${model})`);
  }

  /** Ends the sessions whose time is up, and the rounds whose end a full disk or a locked file kept from being written. */
  watchClock(): void {
    const { watches, now } = this.#options;
    const live = new Set([...this.#byWatch.values()].map(({ roundId }) => roundId));
    for (const { id } of watches.rounds.allRunning()) if (!live.has(id)) watches.rounds.end(id, "failed", noReport());
    for (const [id, one] of this.#byWatch) {
      if (watches.rounds.get(one.roundId)?.status !== "running") one.reported ??= now();
      else if (watches.isOutdated({ watch_id: id, round_id: one.roundId })) one.session.kill("changed");
      if (one.reported === undefined) {
        if (now() >= one.session.deadline) one.session.kill("time");
      } else if (now() - one.reported > GRACE_MS) one.session.kill("round over");
    }
  }

  stop(): Promise<void> {
    return this.#options.sessions.stop("app closing");
  }

  #finish(
    watchId: number,
    { roundId, model, session }: WatchSession,
    failure: SessionFailure,
    exitCode: number | null,
  ) {
    const { watches, sessions, reaches, onEvent, now, log } = this.#options;
    const { output, killed, started } = session;
    const { tokens, usage } = output;
    this.#byWatch.delete(watchId);
    const changed = watches.isOutdated({ watch_id: watchId, round_id: roundId });
    const away = !reaches(watches.get(watchId)?.account ?? null);
    const { why, fault } = watchFailure(failure, { killed, changed, away });
    const failed = watches.rounds.end(roundId, "failed", why, { fault });
    const spent = { model, ...session.spent, ms: now() - started };
    watches.rounds.setUsage(roundId, { ...spent, usage: tokens + usage.tools > 0 ? usage : undefined });
    if (++this.#ended % TRANSCRIPTS.pruneEvery === 0) sessions.prune({ keep: TRANSCRIPTS.keep });
    const status = watches.rounds.get(roundId)?.status ?? "gone";
    log(
      `round ${roundId} of watch ${watchId} is ${status}: exit ${exitCode}, killed ${killed ?? "no"}, ${tokens} tokens`,
    );
    if (killed === "app closing") return;
    if (failed && failure.kind === "quota") onEvent({ kind: "quota", watchId });
    else if (failed && changed) onEvent({ kind: "changed", watchId });
    else onEvent({ kind: status === "done" ? "report" : "failed", watchId });
  }
}
