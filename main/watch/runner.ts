import { asProgram } from "../../core/call/call.ts";
import type { WatchBoardData } from "../../shared/desks.ts";
import { errorText } from "../../shared/error-text.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Watch } from "../../shared/watch.ts";
import { wibClock } from "../../shared/wib.ts";
import { IdleMarket, type MarketReads } from "./idle-market.ts";
import { RoundSessions, type RoundSessionsOptions, type WatchRoundEvent } from "./round-sessions.ts";

const TICK_MS = 5000;
/** A round that is later than this would look at another market than its user meant. */
const LATE_MS = 120_000;
const QUOTA_HOLD_MS = 30 * 60_000;

interface WatchRunnerOptions extends RoundSessionsOptions {
  market: MarketReads;
  /** Whether this account's terminal is there. */
  reaches: (account: string | null) => boolean;
  /** Why no watch may run now. */
  held: () => string | undefined;
  /** How many rounds may run at once. */
  parallel: () => number;
  onChanged: () => void;
  /** The AI of this watch can't work, and its user doesn't know it yet. */
  onStuck: (watchId: number, why: string) => void;
  /** Only ever shortens the tick. */
  tickMs?: number;
}

const away = () => t("Akun pantauan ini belum terhubung ke MT5.");
const stillRunning = () => t("Putaran sebelumnya masih berjalan.");

/** Decides when a watch asks the AI. What the AI then reports is the desk's. */
export class WatchRunner {
  readonly #options: WatchRunnerOptions;
  readonly #rounds: RoundSessions;
  readonly #idle: IdleMarket;
  /** The watches whose market is being looked at. */
  readonly #looking = new Set<number>();
  /** The rounds that wait for their terminal, by watch: when they were due. */
  readonly #waiting = new Map<number, string | null>();
  /** None before the start and after the stop. */
  #timer: NodeJS.Timeout | undefined;
  #quota: WatchBoardData["quota"] = null;
  /** Why an AI can't work, as its user was last told, until any reports again: the same may hold up all watches. */
  #told: string | undefined;
  /** The time of the last tick; the clock may also have been set back while the program was closed. */
  #lastTick = Infinity;

  constructor(options: WatchRunnerOptions) {
    this.#options = options;
    this.#rounds = new RoundSessions({ ...options, onEvent: (event) => this.#ended(event) });
    this.#idle = new IdleMarket(options.market);
  }

  get running(): number {
    return this.#rounds.running;
  }

  get quotaHold(): WatchBoardData["quota"] {
    const now = this.#options.now();
    return this.#quota && this.#quota.since <= now && now < this.#quota.until ? this.#quota : null;
  }

  start(): void {
    const { tickMs = TICK_MS } = this.#options;
    this.#rounds.prepare();
    this.#timer = setInterval(() => this.tick(), tickMs > 0 ? Math.min(tickMs, TICK_MS) : TICK_MS);
    void this.tick();
  }

  stop(): Promise<void> {
    clearInterval(this.#timer);
    this.#timer = undefined;
    return this.#rounds.stop();
  }

  liftQuotaHold(): void {
    this.#quota = null;
    this.#options.onChanged();
  }

  /** Starts a round whatever its schedule, its switch, the market and the usage limit say. Answers why, if it can't. */
  runNow(id: number): string | undefined {
    const { watches, reaches, held, onChanged } = this.#options;
    if (!this.#timer) return t("Pantau belum siap.");
    const watch = watches.get(id);
    if (!watch) return t("Pantauan ini sudah tidak ada.");
    if (!reaches(watch.account)) return away();
    const why = held();
    if (why) return why;
    if (this.#rounds.has(id)) return stillRunning();
    if (this.#full) return t("Terlalu banyak putaran berjalan bersamaan. Coba sebentar lagi.");
    this.#rounds.open(watch);
    onChanged();
    return undefined;
  }

  /** Never rejects. Each watch is looked at by itself: a slow terminal or a failure holds up no other. */
  tick(): Promise<void> {
    return asProgram(() => this.#tick());
  }

  async #tick(): Promise<void> {
    const { watches, now, log } = this.#options;
    try {
      this.#rounds.watchClock();
      if (now() < this.#lastTick) watches.followClock(now());
      this.#lastTick = now();
      const looks = watches
        .due(now())
        .filter(({ id }) => !this.#looking.has(id))
        .map((watch) => {
          this.#looking.add(watch.id);
          return this.#consider(watch)
            .catch((error) => log(`watch ${watch.id}:`, errorText(error)))
            .finally(() => this.#looking.delete(watch.id));
        });
      await Promise.all(looks);
    } catch (error) {
      log(errorText(error));
    }
  }

  get #full(): boolean {
    return this.#rounds.running >= this.#options.parallel();
  }

  async #consider(due: Watch): Promise<void> {
    const { watches, now } = this.#options;
    if (!this.#mayRun(due)) return;
    const idle = await this.#idle.whySkip(due, watches.tickets.openOf(due.id).length > 0);
    // Read again: the watch may have changed during the look at its market.
    const watch = watches.get(due.id);
    if (!watch || watch.next_at !== due.next_at || !this.#mayRun(watch)) return;
    if (idle) return this.#pass(watch, idle);
    watches.advance(watch.id, now());
    this.#rounds.open(watch);
    this.#idle.asked(watch.id);
    this.#options.onChanged();
  }

  /** A due watch that may not run is moved on, unless it only waits for a seat or for its terminal. */
  #mayRun(watch: Watch): boolean {
    const { reaches, held, parallel, now } = this.#options;
    if (!this.#timer) return false;
    const late = now() - Date.parse(watch.next_at ?? "") > LATE_MS;
    const [hold, quota] = [held(), this.quotaHold];
    if (hold) this.#pass(watch, late ? undefined : hold);
    else if (!reaches(watch.account)) {
      // An expert is gone for some seconds whenever its chart changes, and the next round may be a day away.
      if (late) this.#pass(watch, this.#waiting.get(watch.id) === watch.next_at ? away() : undefined);
      else this.#waiting.set(watch.id, watch.next_at);
    } else if (this.#rounds.has(watch.id)) this.#pass(watch, stillRunning());
    else if (quota) {
      const time = `${wibClock(quota.until)} WIB`;
      this.#pass(watch, t("Batas pemakaian AI tercapai. Dicoba lagi pukul {time}.", { time }));
    } else if (this.#full) {
      if (late) this.#pass(watch, t("Terlalu banyak putaran berjalan bersamaan (batas {n}).", { n: parallel() }));
    } else if (late) this.#pass(watch);
    else return true;
    return false;
  }

  /** Leaves a round out. The same reason twice in a row is written once. */
  #pass({ id }: Watch, why?: string): void {
    const { watches, now, onChanged } = this.#options;
    const last = watches.rounds.of(id, 1).at(0);
    if (why && !(last?.status === "skipped" && last.summary === why)) watches.rounds.skip(id, why, now());
    watches.advance(id, now());
    onChanged();
  }

  #ended(event: WatchRoundEvent): void {
    const { watches, now, onEvent, onStuck, onChanged } = this.#options;
    if (event.kind === "quota") this.#quota = { since: now(), until: now() + QUOTA_HOLD_MS };
    if (event.kind === "report") {
      this.#quota = null;
      this.#told = undefined;
    }
    onChanged();
    onEvent(event);
    const stuck = event.kind === "failed" ? watches.rounds.stuck(event.watchId) : undefined;
    if (stuck?.isNew && stuck.why !== this.#told) {
      this.#told = stuck.why;
      onStuck(event.watchId, stuck.why);
    }
    // Look anew at once, by what its user wants now.
    if (event.kind === "changed" && watches.get(event.watchId)?.enabled) this.runNow(event.watchId);
  }
}
