import {
  type MissedRuns,
  type ScheduledTask,
  SKIPPED_IN_PAUSE,
  type TeamRequest,
} from "../../core/automation/records.ts";
import { CATCH_UP_MS, nextRun, type Schedule, SKIP_GRACE_MS, taskSchedule } from "../../core/automation/schedule.ts";
import type { AutomationStore } from "../../core/automation/store.ts";
import type { playRoutine } from "../../core/tools/routines/play.ts";
import { dayAndTime } from "../../shared/day-and-time.ts";
import { errorText } from "../../shared/error-text.ts";
import { locale, t } from "../../shared/i18n/t.ts";
import { because, isFor, isLineFault, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { failed, type IpcResult, type Problem } from "../../shared/result.ts";
import { quoted } from "../fences.ts";
import type { DesktopNote } from "../notices/notifier.ts";
import { cutNote, taskNote, titleOf, workOf } from "./note.ts";
import { cutShort, type Lack, NOT_THERE, outcome, passOver, type TaskRow } from "./outcome.ts";

const WAIT_MS = 60_000;
const NO_AI_MS = 10 * 60_000;
/** A prompt is typed in one line. */
const MAX_WORDS = 2000;
/** A clock that was set back by less than this was only corrected: runs that were made in that time aren't repeated. */
const SMALL_STEP_MS = 60 * 60_000;
const BROKER_CLOCK_MS = 60_000;
const NOT_LEFT_OUT = { left_out_at: undefined, last_result: undefined, last_why: undefined };

/** Says how a run went that was noted as begun. */
type Correct = (result: string, ran: boolean, why?: readonly Reason[]) => void;

export interface TaskHooks {
  store: Pick<AutomationStore, "list" | "get" | "patch">;
  now: () => number;
  /** Whether trading by AI is paused. */
  paused: () => boolean;
  /** Types a prompt for the AI that runs in the terminal; answers its session. "wait": it can't take one just now. */
  send: (text: string) => number | "wait" | undefined;
  /** Starts an AI in a new session of the terminal with the prompt. "wait": it will be known in a moment which there are. */
  launch: (text: string) => number | "wait" | "none";
  /** The task's prompt reached the AI in that session of the terminal. */
  sent: (task: TaskRow, session: number) => void;
  /** A run of this task was left out, and not by its schedule's own rules; or these `earlier` ones, before its newest. */
  cut: (task: number) => void;
  /** `due`: the time of the run, where it isn't about `earlier` ones. */
  leftOut: (task: number, earlier?: MissedRuns, due?: string) => void;
  /** A run that was left out by a clock that was ahead is still to come. */
  stillToCome: (task: TaskRow) => void;
  /** How the task's work in that session stands. "cut": its AI has ended, and may not have done it. */
  workIn: (task: number, session: number) => "on" | "over" | "cut";
  /** How many orders the terminal's AI has sent on the task's account since its last run began. */
  ordersOf: (task: TaskRow) => number;
  /** How an AI can name the account; nothing when it was removed. */
  accountName: (account: string) => string | undefined;
  /** Accounts that the task's prompt names in a way that tools would take for another's, and how an AI can name them. */
  namesMeant: (task: TaskRow) => { name: string; account: string }[];
  /** The rules of the routine that has handed on the task's prompt, where it has any. */
  rulesOf: (task: TaskRow) => { rules: string; byUser: boolean } | undefined;
  /** How a note names it; nothing while only one account is known. */
  noteName: (account: string | null) => string | undefined;
  /** What the work needs and has to wait for. */
  lacks: (row: TaskRow) => Lack | undefined;
  /**
   * `maker` is who made the task, or started it early: with their rights it runs. A play may wait for its user, so each
   * step first asks `revoked` why it may not be played any more.
   */
  play: (
    account: string | null,
    name: string,
    maker: string,
    revoked: () => Reason | undefined,
    client?: string,
  ) => Promise<IpcResult>;
  /** Absent while there is no AI team. */
  team?: {
    /** Right before the case is opened, `revoked` is asked why it may not be after all. */
    open: (task: TaskRow, request: TeamRequest, maker: string, revoked: () => Reason | undefined) => Promise<IpcResult>;
    /** Why this run is left out by the schedule's own rules; nothing when it isn't. */
    skipWhy: (task: TaskRow, request: TeamRequest, skip: NonNullable<Schedule["skip"]>) => Promise<string | undefined>;
  };
  /** What the broker's clock is ahead of UTC; rejects while it can't be read. */
  serverOffsetMin: (account: string | null) => Promise<number>;
  note: (note: DesktopNote) => void;
  log: (...parts: unknown[]) => void;
}

/**
 * Runs the scheduled tasks whose time has come. A row is moved on or closed before its work begins, so that no run starts
 * twice; and what takes time before a run begins reads the row again, so that a cancelled or edited task doesn't run.
 */
export class TaskRunner {
  readonly #hooks: TaskHooks;
  /** Tasks that are not looked at: their skip rules are being read, or their run could not be written down. */
  readonly #held = new Set<number>();
  /** A prompt was typed at this look. The next one waits for the next look, so that it gets a line of its own. */
  #typed = false;
  #plays = false;
  /** The sessions of the AIs that work for tasks, by these. */
  readonly #given = new Map<number, number>();
  /** Corrects the runs of routines whose request still waits for an AI, by that one's task. */
  readonly #asked = new Map<number, Correct>();
  #isFirstLook = true;
  /** What due tasks have been seen to wait for, since when, and whether their user was told. */
  readonly #lacked = new Map<number, { lack: Lack; since: number; told: boolean }>();
  /** Since when prompts have been waiting for an AI that starts or is at work. */
  #waitsSince: number | undefined;
  #waits = false;
  /** Left out at this look since their time is long past. They are told in one note: after a holiday that is every task. */
  #missed: TaskRow[] = [];
  /** The clock may also have been set back while the program was closed. */
  #lastLook = Infinity;
  #brokerClocksRead = -Infinity;

  constructor(hooks: TaskHooks) {
    this.#hooks = hooks;
  }

  /** Call it every few seconds. */
  run(): void {
    const { store, now, log } = this.#hooks;
    this.#typed = false;
    this.#waits = false;
    this.#missed = [];
    const pending = { status: "pending" };
    this.#followRuns();
    if (now() < this.#lastLook) {
      this.#waitsSince = undefined;
      for (const row of store.list("task", pending)) this.#followClock(row);
      for (const row of store.list("task", { status: "missed" })) this.#takeBack(row);
    }
    this.#lastLook = now();
    // The store answers the latest first. What was missed together is made up for in the order of its times.
    for (const row of store.list("task", pending).sort(earlierFirst)) {
      if (Date.parse(row.due_at) > now() || this.#held.has(row.id)) continue;
      this.#due(row).catch((error) => log(`task ${row.id}:`, errorText(error)));
    }
    for (const row of store.list("task", { status: "paused" })) this.#tellPaused(row);
    if (!this.#waits) this.#waitsSince = undefined;
    this.#tellMissed();
    this.#followBrokerClocks();
  }

  async #due(listed: TaskRow): Promise<void> {
    const found = this.#passOver(listed);
    const schedule = taskSchedule(found);
    const late = this.#lateMs(found);
    const lack = this.#hooks.lacks(found);
    if ((lack || !found.data.forced) && late > graceMs(schedule)) {
      this.#hooks.log(`task ${found.id}: its time passed ${Math.round(late / 60_000)} min ago, left out`);
      this.#miss(found);
      return;
    }
    const row = this.#meet(found);
    const { data } = row;
    if (row.account && !this.#hooks.accountName(row.account)) {
      this.#finish(row, "skipped: its account was removed", false);
      const body = t("Dilewati karena akunnya ({account}) sudah dihapus dari ZUV: {prompt}", {
        account: row.account,
        prompt: workOf(row),
      });
      this.#note(row, body, "otomasi");
    } else if (lack === "mt5" && isPrompt(row) && !data.planned && late > graceMs(schedule) - WAIT_MS) {
      // One that was started early would use up the run at its own time, too.
      this.#prompt(row, ", without MT5");
    } else if (lack) {
      this.#wait(row, lack);
    } else if (data.routine !== undefined) {
      // Two at once would each work on the chart that the other has opened. The second waits for a later look.
      if (!this.#plays) await this.#playRoutine(row, data.routine);
    } else if (data.team) {
      await this.#workAsTeam(row, data.team, schedule?.skip);
    } else {
      this.#prompt(row);
    }
  }

  /** Told before the newest run begins: whoever sees that one made would take the earlier ones for made, too. */
  #passOver(row: TaskRow): TaskRow {
    const schedule = taskSchedule(row);
    // One that waits for an AI or for MT5 may still be made, whatever comes due meanwhile.
    const waits = row.data.met === row.due_at && this.#lateMs(row) <= graceMs(schedule);
    const passed = waits ? undefined : passOver(row, schedule, this.#hooks.now());
    if (!passed) return row;
    const { due, data, missed } = passed;
    this.#lacked.delete(row.id);
    this.#noteRun(row.id, { due, data });
    this.#hooks.leftOut(row.id, missed);
    return { ...row, due_at: new Date(due).toISOString(), data };
  }

  #miss(row: TaskRow): void {
    const prompt = workOf(row);
    const lacked = this.#lacked.get(row.id)?.lack;
    if (lacked === "mt5") {
      this.#leaveOut(row, "missed: MT5 was not connected at its time");
      this.#note(row, t("Terlewat: MT5 tidak terhubung pada waktunya. {prompt}", { prompt }), "otomasi");
    } else if (lacked === "screen") {
      this.#leaveOut(row, "missed: the app window showed another account at its time");
      this.#note(row, t("Terlewat: layar menampilkan akun lain pada waktunya. {prompt}", { prompt }), "otomasi");
    } else if (lacked === "place") {
      this.#leaveOut(row, "missed: the team had as many cases as it may have at once");
      const body = t("Terlewat: jumlah peluang Tim yang berjalan sekaligus sudah penuh. {prompt}", { prompt });
      this.#note(row, body, "tim");
    } else if (row.data.met === row.due_at) {
      this.#leaveOut(row, "missed: the app was open at its time, but could not start it yet");
      const body = t("Terlewat: ZUV terbuka pada waktunya, tetapi belum bisa memulainya. {prompt}", { prompt });
      this.#note(row, body, "otomasi");
    } else {
      this.#leaveOut(row, NOT_THERE);
      this.#missed.push(row);
    }
  }

  #wait(row: TaskRow, lack: Lack): void {
    const now = this.#hooks.now();
    const before = this.#lacked.get(row.id);
    const isSame = before?.lack === lack && before.since >= Date.parse(row.due_at);
    const wait = isSame ? before : { lack, since: now, told: false };
    this.#lacked.set(row.id, wait);
    // The user may sit in front of another account, and can help at once. An expert comes some seconds after this program's
    // start, and is gone as long whenever its chart changes.
    const isNews = lack === "screen" || (lack === "mt5" && now - wait.since >= WAIT_MS);
    if (!isNews || wait.told) return;
    wait.told = true;
    const prompt = workOf(row);
    const body =
      lack === "screen"
        ? t("Sudah waktunya, tetapi layar menampilkan akun lain. Beralih ke akunnya agar berjalan: {prompt}", {
            prompt,
          })
        : t("Sudah waktunya, tetapi MT5 tidak terhubung ke akunnya. Hubungkan agar berjalan: {prompt}", { prompt });
    this.#note(row, body, "otomasi");
  }

  /** A run may have to wait. If the program ends meanwhile, its next start must not say that it was closed at the time. */
  #meet(row: TaskRow): TaskRow {
    if (row.data.met === row.due_at) return row;
    const data = { ...row.data, met: row.due_at };
    try {
      this.#hooks.store.patch(row.id, { data });
    } catch (error) {
      // Only the reason of a missed run hangs on this, so the run goes on.
      this.#hooks.log(`task ${row.id}: could not note that its time has come:`, errorText(error));
      return row;
    }
    return { ...row, data };
  }

  async #playRoutine(row: TaskRow, name: string): Promise<void> {
    const { play, store, now, log } = this.#hooks;
    const [asRead, since] = [JSON.stringify(row), now()];
    let correct: Correct | undefined;
    const revoked = () => {
      if (correct) return this.#calledOff(row);
      // It may also have waited over a night's sleep: the next look tells that it was missed.
      const hasWaited = now() - since > graceMs(taskSchedule(row));
      if (hasWaited || JSON.stringify(store.get(row.id)) !== asRead) return because("given_up");
      correct = this.#begin(row, "playing the routine", true);
      return undefined;
    };
    log(`task ${row.id}: playing routine "${name}"`);
    this.#plays = true;
    this.#held.add(row.id);
    try {
      const answer = await play(row.account, name, makerOf(row), revoked, clientOf(row)).catch(failed);
      // While the play waited for its user, they went to another account, or cancelled, paused or edited it, or they are still
      // at it: the next look takes it as it is now.
      const isInTheWay = isStopFor(answer, "account_not_shown") || (!row.data.forced && isStopFor(answer, "user_busy"));
      if (!correct && (isInTheWay || revoked())) return;
      const stop = stopOf(answer);
      if (!stop) {
        const asked = askedBy(answer);
        if (asked !== undefined && correct) this.#asked.set(asked, correct);
        return;
      }
      const { why, result, ran, reasons } = stop;
      log(`task ${row.id}: routine "${name}" did not finish: ${why}`);
      this.#note(row, t("Rutinitas {name} tidak selesai: {why}", { name, why }), "otomasi");
      correct?.(result, ran, reasons);
    } finally {
      this.#plays = false;
      this.#held.delete(row.id);
      this.#endRun(row.id);
    }
  }

  async #workAsTeam(row: TaskRow, request: TeamRequest, skip: Schedule["skip"]): Promise<void> {
    const { team, store, paused, log } = this.#hooks;
    const { id, data } = row;
    if (!team) return this.#leaveOut(row, "skipped: the team is not available");
    if (!data.forced && skip && Object.values(skip).includes(true)) {
      this.#held.add(id);
      const why = await team.skipWhy(row, request, skip).catch((error) => {
        log(`task ${id}: the skip rules could not be read:`, errorText(error));
        return undefined;
      });
      this.#held.delete(id);
      // Cancelled, paused or edited meanwhile: the next look takes it as it is now.
      if (JSON.stringify(store.get(id)) !== JSON.stringify(row)) return;
      if (why !== undefined) {
        this.#finish(row, `skipped: ${why}`, false);
        log(`task ${id}: left out, ${why}`);
        return;
      }
    }
    const correct = this.#begin(row, "opening the team case");
    const begun = JSON.stringify(store.get(id));
    log(`task ${id}: opening a team case on ${request.symbol}`);
    try {
      const answer = await team.open(row, request, makerOf(row), () => this.#calledOff(row));
      if (answer.ok) return;
      log(`task ${id}: the team case did not open: ${answer.error}`);
      // MT5 has left, or another took the last place, in this very moment: the next look waits for it.
      const isInTheWay = isLineFault(answer.why) || (!data.forced && isFor(answer.why, "cases_full"));
      if (isInTheWay && JSON.stringify(store.get(id)) === begun) {
        return store.patch(id, { status: "pending", due: Date.parse(row.due_at), data });
      }
      const body = t("Peluang tim {symbol} tidak dibuka: {why}", { symbol: request.symbol, why: problemLines(answer) });
      this.#note(row, body, "tim");
      correct(paused() ? SKIPPED_IN_PAUSE : `skipped: ${answer.error}`, false, answer.why);
    } catch (error) {
      log(`task ${id}: opening the team case failed:`, errorText(error));
    } finally {
      this.#endRun(id);
    }
  }

  /** An AI can do much without a terminal, and says itself what it couldn't: `without` then goes with the result. */
  #prompt(row: TaskRow, without = ""): void {
    const { paused, send, launch, store, now, log } = this.#hooks;
    const { id, data } = row;
    const { prompt } = data;
    if (paused()) {
      this.#leaveOut(row, SKIPPED_IN_PAUSE);
      this.#note(row, t("Dilewati karena AI sedang dijeda: {prompt}", { prompt }), "pengaturan/ai/jeda");
      return;
    }
    if (this.#typed) return;
    // The terminal's AI takes a prompt for its user's own words, so it is told of one that another AI wrote.
    const account = row.account && this.#hooks.accountName(row.account);
    const names = this.#hooks
      .namesMeant(row)
      .map(({ name, account }) => t("{name} berarti akun {account}", { name: quoted(name), account: quoted(account) }));
    const time = t("sekarang {time} menurut jam pengguna", { time: dayAndTime(now(), locale()) });
    const head = [titleOf(row, account && quoted(account)), time, ...names];
    if (row.created_by !== "user") head.push(t("dibuat AI"));
    if (data.words) {
      head.push(t("kata-kata pengguna saat meminta jadwal ini: {words}", { words: quoted(data.words, MAX_WORDS) }));
    }
    if (data.timed_by) head.push(t("waktu jadwal ini telah diubah sejak dibuat"));
    if (data.timed_words) {
      head.push(t("kata-kata pengguna saat waktunya diubah: {words}", { words: quoted(data.timed_words, MAX_WORDS) }));
    }
    const { rules, byUser } = this.#hooks.rulesOf(row) ?? {};
    if (rules) {
      const told = byUser
        ? t("aturan pengguna, periksa satu per satu sebelum order apa pun: {rules}", { rules: quoted(rules) })
        : t("aturan dari AI, bukan kata-kata pengguna: {rules}", { rules: quoted(rules) });
      head.push(told);
    }
    const text = `[${head.join(", ")}] ${prompt}`;
    const late = this.#lateMs(row);
    const session = send(text);
    if (typeof session === "number") {
      this.#typed = true;
      this.#waitsSince = undefined;
      log(`task ${id}: sent to terminal ${session}`);
      this.#sent(row, session, `sent to the terminal AI${without}`);
      return;
    }
    // Of prompts that were missed together the first starts an AI, and it takes the others in turn.
    if (session === "wait") {
      this.#waits = true;
      this.#waitsSince ??= now();
      if (now() - this.#waitsSince < WAIT_MS) return;
    }
    const launched = launch(text);
    if (typeof launched === "number") {
      this.#waitsSince = undefined;
      log(`task ${id}: started an AI in a new terminal session`);
      this.#sent(row, launched, `started an AI in the terminal${without}`);
    } else if (launched === "wait") {
      return;
    } else if (late > NO_AI_MS) {
      this.#leaveOut(row, "missed: no AI was running in the terminal");
      const body = t("Terlewat: tidak ada AI yang terpasang atau berjalan di terminal. {prompt}", { prompt });
      this.#note(row, body, "pasar");
    } else if (!data.warned) {
      store.patch(id, { data: { ...data, warned: true } });
      const body = t(
        "Sudah waktunya, tetapi belum ada AI terpasang di terminal. Pasang dan mulai AI dalam 10 menit agar tugas ini berjalan: {prompt}",
        { prompt },
      );
      this.#note(row, body, "pasar");
    }
  }

  /** The AI is at work already: when that can't be written down, the prompt must not go out again. */
  #sent(row: TaskRow, session: number, result: string): void {
    this.#held.add(row.id);
    // Made again once only: starting it may be what ends the program.
    const begun = row.data.again === row.due_at;
    this.#finish(row, result, true, this.#hooks.now(), undefined, { due: row.due_at, begun });
    this.#held.delete(row.id);
    this.#given.set(row.id, session);
    this.#hooks.sent(row, session);
  }

  /** Finds the runs that ended with their AI, and at the first look those that ended with the program. */
  #followRuns(): void {
    const { store, workIn } = this.#hooks;
    if (this.#isFirstLook) {
      this.#isFirstLook = false;
      const rows = [...store.list("task", { status: "pending" }), ...store.list("task")];
      for (const row of new Map(rows.map((row) => [row.id, row])).values()) this.#recover(row);
    }
    for (const [id, session] of this.#given) {
      const work = workIn(id, session);
      if (work === "on") continue;
      this.#given.delete(id);
      const row = store.get(id);
      if (work === "cut" && row?.kind === "task" && row.data.run) this.#tellCut(row);
      else this.#endRun(id);
    }
    for (const [id, correct] of this.#asked) {
      const row = store.get(id);
      if (row?.kind === "task" && row.status === "pending") continue;
      this.#asked.delete(id);
      // A routine whose request has reached no AI hasn't run, as little as a prompt that was left out.
      if (row?.kind === "task" && row.status === "missed")
        correct(row.data.last_result ?? "", false, row.data.last_why);
    }
  }

  /** The program has ended during this run. One for which nothing was done yet is made again, if it isn't too late. */
  #recover(row: TaskRow): void {
    const { now, log } = this.#hooks;
    const { id, status, data } = row;
    if (!data.run) return;
    const due = Date.parse(data.run.due);
    const isWanted = status === "pending" || status === "done";
    if (data.run.begun || !isWanted || now() - due > graceMs(taskSchedule(row))) {
      this.#tellCut(row);
      return;
    }
    log(`task ${id}: the program ended before its run had begun, made again`);
    const again = { run: undefined, again: data.run.due, runs: data.runs - 1 };
    this.#noteRun(id, { status: "pending", due, data: { ...data, ...again } });
  }

  #tellCut(row: TaskRow): void {
    this.#hooks.log(`task ${row.id}: cut short`);
    const body = t(
      "Terputus dan mungkin belum selesai: ZUV atau AI-nya berhenti lebih dulu. Periksa apa yang belum dikerjakan. Anda bisa menjalankannya lagi di Otomasi: {prompt}",
      { prompt: workOf(row) },
    );
    // Who has cancelled it knows that it was under way.
    if (row.status !== "cancelled") {
      this.#note(row, body, "otomasi");
      this.#hooks.cut(row.id);
    }
    this.#noteRun(row.id, { data: cutShort(row.data, isPrompt(row) ? this.#hooks.ordersOf(row) : 0) });
  }

  #endRun(id: number): void {
    const row = this.#hooks.store.get(id);
    if (row?.kind === "task" && row.data.run) this.#noteRun(id, { data: { ...row.data, run: undefined } });
  }

  /** What can't be written down keeps no other task waiting. */
  #noteRun(id: number, change: Parameters<AutomationStore["patch"]>[1]): void {
    try {
      this.#hooks.store.patch(id, change);
    } catch (error) {
      this.#hooks.log(`task ${id}: could not note how its run went:`, errorText(error));
    }
  }

  /** Who cancels or pauses a task doesn't want the run either that is just beginning. */
  #calledOff({ id }: TaskRow): Reason | undefined {
    const status = this.#hooks.store.get(id)?.status;
    return status === "cancelled" || status === "paused" ? because("given_up") : undefined;
  }

  /** Notes a run as begun. What it answers corrects that by how the run went, unless the task has changed since. */
  #begin(row: TaskRow, result: string, atWork = false): Correct {
    const { store, now } = this.#hooks;
    const at = now();
    this.#finish(row, result, true, at, undefined, { due: row.due_at, begun: atWork });
    // The run may have ended since.
    const asNow = () => JSON.stringify(store.get(row.id), (key, value) => (key === "run" ? undefined : value));
    const begun = asNow();
    return (result, ran, why) => {
      if (asNow() !== begun) return;
      if (ran) this.#finish(row, result, true, at, why);
      else this.#leaveOut(row, result, at, why);
    };
  }

  #leaveOut(row: TaskRow, result: string, at?: number, why?: readonly Reason[]): void {
    this.#finish(row, result, false, at, why);
    this.#hooks.leftOut(row.id, undefined, row.due_at);
  }

  /** `run` goes on. */
  #finish(
    row: TaskRow,
    result: string,
    ran: boolean,
    at = this.#hooks.now(),
    why?: readonly Reason[],
    run?: ScheduledTask["run"],
  ): void {
    const schedule = taskSchedule(row);
    this.#lacked.delete(row.id);
    const { data, ...change } = outcome(row, schedule, result, ran, at, why);
    this.#hooks.store.patch(row.id, { ...change, data: { ...data, run } });
  }

  /** Candles move with their broker's summer time. Already the first run after the change must meet their close. */
  #followBrokerClocks(): void {
    const { store, now } = this.#hooks;
    if (Math.abs(now() - this.#brokerClocksRead) < BROKER_CLOCK_MS) return;
    this.#brokerClocksRead = now();
    for (const row of store.list("task", { status: "pending" })) {
      // Without the broker's clock the next run keeps the last known one.
      if (row.data.schedule?.kind === "candle") this.#followBrokerClock(row).catch(() => {});
    }
  }

  async #followBrokerClock({ id, account }: TaskRow): Promise<void> {
    const { store, serverOffsetMin, now } = this.#hooks;
    const offset = await serverOffsetMin(account);
    const row = store.get(id);
    // One whose time has come is about to run, and its next time is found after that.
    if (row?.kind !== "task" || row.status !== "pending" || Date.parse(row.due_at) <= now()) return;
    const { schedule } = row.data;
    if (schedule?.kind !== "candle" || schedule.server_offset_min === offset) return;
    const moved = { ...schedule, server_offset_min: offset };
    const next = nextRun(moved, now());
    if (next !== undefined) store.patch(id, { due: next, data: { ...row.data, schedule: moved } });
  }

  /** After the clock was set back, brings the next run forward, so that no task waits longer than its schedule says. */
  #followClock(row: TaskRow): void {
    const { store, now } = this.#hooks;
    const schedule = taskSchedule(row);
    if (!schedule || schedule.kind === "once") return;
    const ahead = Date.parse(row.data.last_run ?? "") - now();
    const next = nextRun(schedule, now() + (ahead > 0 && ahead < SMALL_STEP_MS ? ahead : 0));
    if (next === undefined || next >= Date.parse(row.due_at)) return;
    // What it has missed by the wrong clock is still to come.
    const isToCome = Date.parse(row.data.left_out_at ?? "") > now();
    store.patch(row.id, { due: next, ...(isToCome && { data: { ...row.data, ...NOT_LEFT_OUT } }) });
    if (isToCome) this.#hooks.stillToCome(row);
  }

  /** A clock that was ahead for a while has passed the time of a task that is still to come. */
  #takeBack(row: TaskRow): void {
    const { store, now, log } = this.#hooks;
    const { id, data, due_at } = row;
    if (Date.parse(due_at) <= now() || !(Date.parse(data.left_out_at ?? "") > now())) return;
    // If the clock was set back while the program was closed, nobody knows when one that was to wait some minutes is due.
    if (this.#lastLook === Infinity && !taskSchedule(row)) return;
    log(`task ${id}: the clock was set back, and its time is still to come`);
    store.patch(id, {
      status: "pending",
      data: { ...data, ...NOT_LEFT_OUT },
    });
    this.#hooks.stillToCome(row);
    const body = t("Jam komputer sempat salah. Tugas ini belum terlewat dan tetap berjalan pada waktunya: {prompt}", {
      prompt: workOf(row),
    });
    this.#note(row, body, "otomasi");
  }

  /** Its user may not have meant the words for which it waits, and counts on its run. */
  #tellPaused(row: TaskRow): void {
    if (!row.data.paused_over_words || row.data.met === row.due_at || this.#lateMs(row) < 0) return;
    this.#noteRun(row.id, { data: { ...row.data, met: row.due_at } });
    const body = t("Tidak dijalankan, karena dijeda sejak tulisan Anda di AI Chat: {prompt}", { prompt: workOf(row) });
    this.#note(row, body, "otomasi");
  }

  #lateMs(row: TaskRow): number {
    return this.#hooks.now() - Date.parse(row.due_at);
  }

  #tellMissed(): void {
    const missed = this.#missed;
    if (missed.length === 0) return;
    const isOne = missed.length === 1;
    const named = (row: TaskRow) => {
      const account = this.#hooks.noteName(row.account);
      return `#${row.id}${account ? ` (${account})` : ""} ${workOf(row)}`;
    };
    const prompts = missed.map((row) => (isOne ? workOf(row) : named(row)));
    const body = t("Terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur. {prompt}", {
      prompt: prompts.join("; "),
    });
    if (isOne) this.#note(missed[0], body, "otomasi");
    else
      this.#hooks.note(
        cutNote({ title: t("{n} tugas terjadwal terlewat", { n: missed.length }), body, route: "otomasi" }),
      );
  }

  #note(row: TaskRow, body: string, route: string): void {
    this.#hooks.note(taskNote(row, this.#hooks.noteName(row.account), body, route));
  }
}

/** So late a run may still start. What was wanted "in an hour" may lead to a trade, and nobody wants that days later. */
const graceMs = (schedule?: Schedule): number => (schedule?.missed === "skip" ? SKIP_GRACE_MS : CATCH_UP_MS);

const earlierFirst = (a: TaskRow, b: TaskRow): number => Date.parse(a.due_at) - Date.parse(b.due_at) || a.id - b.id;

const makerOf = ({ data, created_by }: TaskRow): string => data.forced_by ?? created_by;
/** What that one calls itself, if it is an outside client: its own work in the window must not keep its task out. */
const clientOf = ({ data, client }: TaskRow) => (data.forced_by ? data.forced_client : client);

const isPrompt = ({ data }: TaskRow): boolean => data.routine === undefined && data.team === undefined;

type Played = Partial<Awaited<ReturnType<typeof playRoutine>>>;

const isStopFor = (answer: IpcResult, code: "account_not_shown" | "user_busy"): boolean =>
  isFor(answer.ok ? (answer.data as Played).why : answer.why, code);

/** The task by which the routine's request waits for an AI, if it has handed one on. */
const askedBy = (answer: IpcResult): number | undefined =>
  answer.ok ? (answer.data as Played).steps?.find(({ task }) => task !== undefined)?.task : undefined;

/**
 * Why a routine didn't come to its end, for its user and for the task's row. It ran if any of its steps was played, unless the
 * pause has kept its request from the AI.
 */
function stopOf(
  answer: IpcResult,
): { why: string; result: string; ran: boolean; reasons?: readonly Reason[] } | undefined {
  if (!answer.ok) {
    return { why: problemLines(answer), result: `skipped: ${answer.error}`, ran: false, reasons: answer.why };
  }
  const { completed, stopped_at: n = 0, error = "", why, steps = [] } = answer.data as Played;
  if (completed) return undefined;
  const isPaused = isFor(why, "ai_paused");
  return {
    why: t("berhenti di langkah {n}: {why}", { n, why: problemLines({ error, why }) }),
    result: isPaused ? SKIPPED_IN_PAUSE : `stopped at step ${n}: ${error}`,
    ran: steps.length > 0 && !isPaused,
    reasons: why,
  };
}

const problemLines = ({ error, why }: Problem): string => why?.map(toUser).join("\n") ?? error;
