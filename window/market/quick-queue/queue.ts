import { t } from "../../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../../shared/orders.ts";
import { isFor } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { failed, type IpcResult } from "../../../shared/result.ts";
import type { AiActor } from "../../../shared/ui-control.ts";
import { actorNow, asActor } from "../../base/data/actor.ts";
import { setOff } from "../../base/data/set-off.ts";
import type { CallTool } from "../../base/data/tools.ts";
import { problemLine } from "../../base/errors.ts";
import { type Readable, store } from "../../base/state/store.ts";
import { notTaken } from "../../base/state/untaken-presses.ts";
import { limitOf } from "../../slip/limit-of.ts";
import { type Failed, send } from "../../slip/without-slip.ts";
import { type BeastJob, fillOf, isGood, isLive, JOB_GROUPS, type JobState, type QuickClick } from "./job.ts";

const REFUSALS_THAT_STOP = 3;
const HOLD_MS = 3000;
/** An order that takes longer has slept with the computer, or the broker is in trouble. */
const LONG_MS = 20_000;
const AUTO_CLEAR_MS = 6000;
/** Long enough to be noticed by whoever thinks they are out, or that their orders would go through. */
const AGAINST_CLEAR_MS = 15_000;
const HISTORY = 200;

/** Refusals that the next order would meet as well. */
const FATAL = [
  "ea_trading_off",
  "algo_trading_off",
  "algo_trading_off_for_ea",
  "account_read_only",
  "account_without_eas",
  "account_left",
  "ea_absent",
  "ea_just_left",
  "ea_kept_out",
  "ea_disconnected",
  "broker_absent",
] as const;
/** Trading disabled, a closed market, too many requests, and Algo Trading switched off by the broker or the user. */
const FATAL_RETCODES: readonly unknown[] = [10_017, 10_018, 10_024, 10_026, 10_027];

/**
 * An order like it may have gone through already, and its user is asked before there are two; or it would bring the account
 * close to a margin call; or it may change what is open, with its stop.
 */
export const ASKS_FIRST = [
  "order_still_out",
  "order_arrived",
  "order_closed_since",
  "near_margin_call",
  "netting_untold",
] as const;

const isFatal = (why: readonly Reason[] = []): boolean =>
  isFor(why, ...FATAL) || why.some(({ facts }) => "retcode" in facts && FATAL_RETCODES.includes(facts.retcode));

const isByBroker = (why: readonly Reason[] = []): boolean => why.some(({ facts }) => "retcode" in facts);

/** Why no order came of a click, for the AI that made it. */
const UNSENT = {
  hold: "an order before it has just failed, so this click was dropped",
  full: "too many clicks wait already, so this one was dropped",
  old: "it waited too long behind other orders, and was dropped",
  late: "it waited too long behind other orders, and was dropped",
  cut: "it was dropped while it waited, since an order before it had failed, positions were closed or the screen had changed",
  stop: "it was stopped while it waited, and was not sent",
} as const;

export type Tally = Record<(typeof JOB_GROUPS)[JobState] | "partial", number>;

const NO_JOBS: Tally = {
  waiting: 0,
  flying: 0,
  sent: 0,
  partial: 0,
  validated: 0,
  unsure: 0,
  checked: 0,
  bad: 0,
  cancelled: 0,
};

export function tally(jobs: readonly BeastJob[], before: Tally): Tally {
  const counts = { ...before };
  for (const { st, part } of jobs) counts[part === undefined ? JOB_GROUPS[st] : "partial"] += 1;
  return counts;
}

export interface QueueState {
  /** Oldest first. */
  jobs: readonly BeastJob[];
  /** Counts the jobs that the list had no room for. */
  earlier: Tally;
  /** Why the queue stopped. */
  note?: string;
}

const EMPTY: QueueState = { jobs: [], earlier: NO_JOBS };

export interface QueueRules {
  /** Clicks that may wait at once. */
  limit: number;
  /** A click that has waited longer is dropped. */
  ageSec: number;
}

interface QueueOutside {
  call: CallTool;
  /** By the computer's clock. */
  now(): number;
  /** After each job that went to the tool, whatever came of it. */
  onDone(job: BeastJob): void;
  /** The user has ended the wait of this AI's click. */
  declined(job: BeastJob, ai: AiActor): void;
}

function trimmed({ jobs, earlier }: QueueState): Pick<QueueState, "jobs" | "earlier"> {
  const stays = (job: BeastJob, at: number) => at >= jobs.length - HISTORY || isLive(job) || job.st === "unknown";
  const dropped = jobs.filter((job, at) => !stays(job, at));
  return dropped.length > 0 ? { jobs: jobs.filter(stays), earlier: tally(dropped, earlier) } : { jobs, earlier };
}

/**
 * Sends clicks one after the other. What always holds: a click goes out at most once, for the account that it was made
 * on and in the name of whoever made it, never beside another and never after its age; and no click that waited behind an
 * order of unknown fate, or through a sleep of the computer, goes out.
 */
export class BeastQueue {
  rules: QueueRules = { limit: 10, ageSec: 5 };
  readonly #state = store(EMPTY);
  readonly state: Readable<QueueState> = this.#state;
  readonly #outside: QueueOutside;
  #lastId = 0;
  #sending = false;
  #refusals = 0;
  #holdUntil = 0;
  #heldBy: Pick<BeastJob, "behind" | "reasons" | "why"> = {};
  /** What was noted of the latest order without an answer. */
  #unsureNote: string | undefined;
  #autoClear: ReturnType<typeof setTimeout> | undefined;
  /** By ticket, the symbols of the positions that the clicks in the list have opened: their user takes these for one series. */
  readonly #opened = new Map<number, string>();
  /** What somebody has closed meanwhile: it may be of the order that has no answer yet. */
  readonly #closed = new Set<number>();

  constructor(outside: QueueOutside) {
    this.#outside = outside;
  }

  /** `ask` shows its slip, should it need a question first. */
  push(click: QuickClick, ask?: () => void): void {
    const t0 = this.#outside.now();
    if (this.#state.get().jobs.length === 0) {
      this.#opened.clear();
      this.#closed.clear();
    }
    const st = t0 < this.#holdUntil ? "hold" : this.#waiting() >= this.rules.limit ? "full" : "queue";
    const id = this.#add({ ...click, t0, st, ...(st === "hold" && this.#heldBy), ask });
    if (st === "queue") {
      setOff(this.#waited(id), () => this.#endWaiting("late", undefined, undefined, (job) => job.id === id));
      void this.#sendAll();
    } else notTaken(UNSENT[st]);
  }

  /** Only lists a click that came while nothing could be sent. */
  miss(click: QuickClick, why: string): void {
    this.#add({ ...click, t0: this.#outside.now(), st: "cut", why });
  }

  #add(job: Omit<BeastJob, "id" | "actor">): number {
    const { jobs, earlier } = this.#state.get();
    this.#lastId += 1;
    this.#publish(trimmed({ jobs: [...jobs, { ...job, id: this.#lastId, actor: actorNow() }], earlier }));
    return this.#lastId;
  }

  /** Ends with the waiting of a click. Where no order came of it, it answers why. */
  #waited(id: number): Promise<IpcResult | undefined> {
    return new Promise((told) => {
      const look = () => {
        const { st = "cut" } = this.#state.get().jobs.find((job) => job.id === id) ?? {};
        if (st === "queue") return;
        stop();
        told(st in UNSENT ? { ...failed(UNSENT[st as keyof typeof UNSENT]), fate: "refused" } : undefined);
      };
      const stop = this.#state.subscribe(look);
    });
  }

  /** Drops the waiting clicks; an order that is already out goes on. */
  readonly cancel = (): void => void this.#endWaiting("stop");

  /**
   * Drops the waiting clicks, or those that are meant: they were made under other conditions than there are now. It says so,
   * since their user may count on them, and answers how many there were.
   */
  halt(why: string, isMeant?: (job: BeastJob) => boolean): number {
    const n = this.#endWaiting("cut", why, undefined, isMeant);
    if (n > 0) this.#publish({ note: t("{n} klik dibatalkan: {why}.", { n, why: why.replace(/[.\s]*$/, "") }) });
    return n;
  }

  /**
   * Somebody has closed these positions, or all. Whoever closes what clicks have opened wants no more of them: those of that
   * symbol that still wait are dropped.
   */
  closed(tickets?: readonly number[]): void {
    if (!tickets) return void this.halt(t("posisi ditutup sementara itu"));
    for (const ticket of tickets) this.#closed.add(ticket);
    this.#endClosed();
  }

  #endClosed(): void {
    for (const [ticket, symbol] of this.#opened) {
      if (!this.#closed.has(ticket)) continue;
      this.#opened.delete(ticket);
      this.halt(t("posisi ditutup sementara itu"), (job) => job.symbol === symbol);
    }
  }

  /** The user has stopped this AI: its waiting clicks go no more, and their own stay. */
  withdraw(isTheirs: (actor: AiActor) => boolean): void {
    this.#endWaiting("stop", undefined, undefined, ({ actor }) => actor !== undefined && isTheirs(actor));
  }

  readonly clear = (): void => {
    this.#publish({ jobs: this.#state.get().jobs.filter(isLive), earlier: NO_JOBS, note: undefined });
  };

  /** Closing the list also clears it, unless an order's fate is unknown. */
  readonly listClosed = (): void => {
    if (this.#state.get().jobs.every(({ st }) => st !== "unknown")) this.clear();
  };

  /** The limits are other ones now, so what they have refused tells nothing of the next click. */
  readonly forgetLimits = (): void => {
    const { jobs } = this.#state.get();
    const others = jobs.filter(({ reasons = [] }) => !limitOf(reasons) && !isFor(reasons, "limits_unseen"));
    if (others.length < jobs.length) this.#publish({ jobs: others, note: undefined });
  };

  /** The program has found out what became of the order with this token, whose answer was lost. */
  answered(token: string, answer: IpcResult<ConfirmResult>): void {
    const lost = this.#state.get().jobs.find((job) => job.token === token);
    if (!lost) return;
    if (answer.ok) this.#change(lost, { st: "sent", ...fillOf(answer.data?.result ?? {}, lost) });
    else this.#change(lost, { st: "fail", why: problemLine(answer), reasons: answer.why });
    // Only the doubt about it has held the next clicks.
    if (this.#heldBy.behind === lost.id) this.#holdUntil = 0;
    const { jobs, note } = this.#state.get();
    if (note === this.#unsureNote && jobs.every(({ st }) => st !== "unknown")) this.#publish({ note: undefined });
  }

  /**
   * Their user knows by now what became of the orders without an answer: no doubt about them stands there any more, nor a
   * warning of the clicks behind. The list keeps them all.
   */
  readonly checked = (): void => {
    const { jobs, note } = this.#state.get();
    const unsure = new Set(jobs.flatMap(({ id, st, token }) => (st === "unknown" || token ? id : [])));
    if (unsure.size === 0) return;
    const told = (job: BeastJob): BeastJob => {
      if (job.st === "unknown") return { ...job, st: "checked" };
      return job.st === "hold" && unsure.has(job.behind ?? job.id) ? { ...job, st: "cut" } : job;
    };
    this.#publish({ jobs: jobs.map(told), note: note === this.#unsureNote ? undefined : note });
  };

  async #sendAll(): Promise<void> {
    if (this.#sending) return;
    this.#sending = true;
    try {
      for (let job = this.#next(); job; job = this.#next()) {
        const begun = this.#outside.now();
        if (begun - job.t0 > this.rules.ageSec * 1000) {
          this.#change(job, { st: "old" });
          continue;
        }
        this.#outside.onDone(await this.#send(job));
        const took = this.#outside.now() - begun;
        if (took > LONG_MS && this.#next()) this.#tookLong(took);
      }
    } finally {
      this.#sending = false;
    }
  }

  async #send(job: BeastJob): Promise<BeastJob> {
    const { account, symbol, side, lot: volume, click: clicked_price } = job;
    // The reason of an earlier stop is none for this order.
    this.#publish({ note: undefined });
    this.#change(job, { st: "fly", begun: this.#outside.now() });
    // The order may also wait at the gate, or for a program that hangs: it is refused there once the click is too old.
    const leaves_by = job.t0 + this.rules.ageSec * 1000;
    const order = { account, symbol, side, volume, clicked_price, leaves_by };
    const answer = await send(
      asActor(job.actor, () => this.#outside.call("quick_order", order)),
      true,
    );
    if (!answer.ok) {
      if (isFor(answer.why, "click_too_old")) return this.#change(job, { st: "old" });
      if (isFor(answer.why, "turn_ended")) return this.#change(job, { st: "cut", why: answer.reason });
      if (isFor(answer.why, ...ASKS_FIRST)) {
        this.halt(answer.reason);
        // Its slip has taken its place, and tells what becomes of it.
        this.#publish({ jobs: this.#state.get().jobs.filter(({ id }) => id !== job.id) });
        return { ...job, st: "cut", why: answer.reason, reasons: answer.why };
      }
      // An AI is asked whether it means its click, which tells nothing of the next one.
      if (!isFor(answer.why, "order_unmeant")) this.#refused(answer, job);
      const { reason: why, why: reasons, token } = answer;
      return this.#change(job, { st: answer.unsure ? "unknown" : "fail", why, reasons, token });
    }
    const { executed, result, audit_error, why } = answer.data;
    this.#refusals = 0;
    // A note of clicks that were dropped meanwhile stays.
    if (audit_error) this.#publish({ note: problemLine({ error: audit_error, why }) });
    if (executed && result.order) {
      this.#opened.set(result.order, symbol);
      this.#endClosed();
    }
    return this.#change(job, { st: executed ? "sent" : "dry", ...fillOf(result, job) });
  }

  #tookLong(ms: number): void {
    const why = t("Order terakhir baru selesai setelah {n} detik.", { n: Math.round(ms / 1000) });
    const cancelled = t("{n} klik dibatalkan.", { n: this.#endWaiting("cut") });
    this.#publish({ note: `${why} ${cancelled}` });
  }

  #refused({ unsure, why: reasons, reason }: Failed, { id }: BeastJob): void {
    this.#refusals += 1;
    const fatal = unsure || isFatal(reasons);
    if (!fatal && this.#refusals < REFUSALS_THAT_STOP) return;
    // What the user's own limits refuse isn't the broker's doing.
    const why =
      !fatal && isByBroker(reasons)
        ? t("Broker menolak {n} order berturut-turut.", { n: this.#refusals })
        : reason.replace(/[.\s]*$/, ".");
    this.#refusals = 0;
    this.#holdUntil = this.#outside.now() + HOLD_MS;
    this.#heldBy = { behind: id, reasons, why: unsure ? t("order sebelumnya belum terjawab") : undefined };
    const n = this.#endWaiting("cut", undefined, id);
    const note = n > 0 ? `${why} ${t("{n} klik dibatalkan.", { n })}` : why;
    if (unsure) this.#unsureNote = note;
    this.#publish({ note });
  }

  #next(): BeastJob | undefined {
    return this.#state.get().jobs.find(({ st }) => st === "queue");
  }

  #waiting(): number {
    return tally(this.#state.get().jobs, NO_JOBS).waiting;
  }

  /** Answers how many it has ended. */
  #endWaiting(st: "stop" | "cut" | "late", why?: string, behind?: number, isMeant = (_: BeastJob) => true): number {
    const { jobs } = this.#state.get();
    const ending = new Set(jobs.filter((job) => job.st === "queue" && isMeant(job)));
    if (ending.size === 0) return 0;
    this.#publish({ jobs: jobs.map((job) => (ending.has(job) ? { ...job, st, why, behind } : job)) });
    if (st === "stop" && !actorNow()) {
      for (const job of ending) if (job.actor) this.#outside.declined(job, job.actor);
    }
    return ending.size;
  }

  #change(job: BeastJob, fields: Partial<BeastJob>): BeastJob {
    const changed = { ...job, ...fields };
    this.#publish({ jobs: this.#state.get().jobs.map((one) => (one.id === job.id ? changed : one)) });
    return changed;
  }

  /** A list in which all went well goes by itself; any other waits to be read. */
  #publish(fields: Partial<QueueState>): void {
    this.#state.patch(fields);
    clearTimeout(this.#autoClear);
    const { jobs, earlier, note } = this.#state.get();
    const isWhole = (job: BeastJob) => isGood(job) && job.part === undefined;
    const allWell = !note && jobs.every(isWhole) && earlier.partial + earlier.bad + earlier.cancelled === 0;
    const ms = jobs.some(({ against, blocked }) => against ?? blocked) ? AGAINST_CLEAR_MS : AUTO_CLEAR_MS;
    if (jobs.length > 0 && allWell) this.#autoClear = setTimeout(this.clear, ms);
  }
}
