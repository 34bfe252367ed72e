import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import { dayAndTime } from "../../../shared/day-and-time.ts";
import { type Held, heldBy, onlyEnds, wantsNoOrder, withoutDone } from "../../../shared/no-order.ts";
import { oneLine } from "../../../shared/one-line.ts";
import { heldFor } from "../../../shared/refusals/permissions.ts";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { moment } from "../../../shared/refusals/wording.ts";
import { mayEnter } from "../../../shared/takes-back.ts";
import { teamMode } from "../../../shared/team.ts";
import { wibMoment } from "../../../shared/wib.ts";
import { showNote } from "../../automation/outcome.ts";
import {
  type AutomationOf,
  CUT_SHORT,
  type ScheduledTask,
  TASK_REPEATS,
  type TaskRepeat,
} from "../../automation/records.ts";
import {
  askedSchedule,
  DEFAULT_TZ,
  HHMM,
  nextRun,
  nextRuns,
  nextWib,
  readSchedule,
  repeatWord,
  SCHEDULE_HELP,
  type Schedule,
  scheduleInput,
  taskSchedule,
  toldRepeat,
} from "../../automation/schedule.ts";
import { author, byAi, chatTalk, clientName, sourceOf, talkOf, theCall } from "../../call/call.ts";
import { givenUp } from "../../risk/halt.ts";
import type { Runtime } from "../../runtime.ts";
import { ct } from "../../text/ct.ts";
import { FROM_WINDOW } from "../listing.ts";
import { defineTool } from "../tool.ts";
import { askedByTask, taskHeld, taskLeft } from "../work-left.ts";
import { changedSchedule, scheduleChange } from "./changed-schedule.ts";
import { asItWent, goesOn, isOnlyAtWork, isUnderWay, stopStarted } from "./started.ts";
import { isPausedByUser, taskAccount, waitingWork } from "./waiting-work.ts";

/** In the whole program; paused ones don't count. */
export const MAX_TASKS = 20;
/** Who asks for a run so soon after another has begun may not have seen that one, though it is over. */
const UNSEEN_MS = 10_000;
/** A task with a delay that is asked for again some minutes later is due as much later. */
const SAME_TIME_MS = 5 * 60_000;

const BESIDE =
  "This was ADDED to the tasks in also_waiting, and each of them runs: cancel_automation cancels one that it was to replace.";

const ORDERS_WAIT =
  "By the user's settings (Settings, AI) the AI in the terminal only prepares: each order or CLOSE of this task waits for the user's press in the app window, and nothing is sent while they are away. Tell them now.";

const TELL_HELD =
  "Tell them now. If it is to send them by itself, let them write that it need not ask them; then cancel this task and schedule it anew.";

type TaskRow = AutomationOf<"task">;

const howMany = (...inputs: unknown[]) => inputs.filter((input) => input !== undefined).length;

export const nextRunOf = ({ status, due_at }: TaskRow) => (status === "pending" ? due_at : null);

/** So many name every day of a schedule for weekdays. */
const RUNS_NAMED = 5;

/**
 * The next runs by this computer's clock, its user's, where the schedule's own clock shows another time: then they may fall on
 * other weekdays, too.
 */
export function onUsersClock(task: Pick<TaskRow, "due_at" | "data">) {
  const schedule = taskSchedule(task);
  const due = Date.parse(task.due_at);
  if (dayAndTime(due) === dayAndTime(due, undefined, schedule?.tz ?? DEFAULT_TZ)) return {};
  const left = (schedule?.end?.count ?? Number.POSITIVE_INFINITY) - (task.data.runs ?? 0);
  const later = schedule ? nextRuns(schedule, due, Math.min(RUNS_NAMED, left) - 1) : [];
  return { next_runs_on_users_clock: [due, ...later].map((at) => dayAndTime(at)) };
}

/** For a prompt whose orders nobody sends while its user is away. */
export function ordersWait(rt: Runtime, work: TaskWork): { orders_wait?: string; waits_for?: Held } {
  const asked = askedByTask(rt, work);
  if (asked === undefined || work.team) return {};
  if (!rt.rules().terminalSends) return { orders_wait: ORDERS_WAIT };
  const held = mayEnter(asked) || onlyEnds(asked) ? taskHeld(rt, work) : undefined;
  return held
    ? {
        orders_wait: `New orders of this task, not its closes, wait for the user's press in the app window, ${heldFor(held).ai}. ${TELL_HELD}`,
        waits_for: held,
      }
    : {};
}

/** What AI Chat's user has written that still counts for work that it sets up now. */
const wordsNow = () => withoutDone(theCall().said ?? []).join("\n") || undefined;

export const hasTaskRoom = (rt: Runtime): boolean =>
  rt.automations.list("task", { status: "pending", limit: MAX_TASKS }).length < MAX_TASKS;

function checkTaskRoom(rt: Runtime): void {
  if (!hasTaskRoom(rt)) throw refuse("tasks_full", { most: MAX_TASKS });
}

export interface TaskTime {
  in_minutes?: number;
  at_wib?: string;
  repeat: TaskRepeat;
  schedule?: Schedule;
}

type TaskWork = Pick<ScheduledTask, "prompt" | "words" | "team" | "routine" | "from_routine">;
export type FirstRun = Pick<ScheduledTask, "repeat" | "at_wib" | "schedule"> & { due: number };

/** Throws what is wrong with a schedule; one by candles asks the broker for its clock. */
export async function firstRun(rt: Runtime, when: TaskTime): Promise<FirstRun> {
  const { in_minutes = 0, at_wib = null, repeat } = when;
  if (when.schedule) {
    const { schedule, due } = await readSchedule(when.schedule, rt.account().broker);
    return { due, repeat: repeatWord(schedule), at_wib, schedule };
  }
  const now = Date.now();
  return { due: at_wib ? nextWib(at_wib, repeat, now) : now + in_minutes * 60_000, repeat, at_wib };
}

/** A model whose first call was slow says it again, and its prompt would run twice. */
function refuseTwin(rt: Runtime, account: string | null, task: ScheduledTask, due: number): void {
  if (!byAi()) return;
  const said = ({ prompt, repeat, at_wib, schedule, team }: ScheduledTask) =>
    JSON.stringify([prompt, repeat, at_wib, schedule, team]);
  const twin = rt.automations
    .list("task", { status: "pending", account, limit: MAX_TASKS })
    .find(({ data, due_at }) => said(data) === said(task) && Math.abs(Date.parse(due_at) - due) < SAME_TIME_MS);
  if (twin) throw refuse("task_twin", { number: twin.id, next_run: twin.due_at });
}

const workOf = ({ prompt, routine, from_routine, team }: TaskWork) => [prompt, routine, from_routine, team];

/** Whoever puts a cancelled task back may not know that somebody has made it anew since, for whichever time: both would run. */
export function madeAgain({ automations }: Runtime, { account, data }: TaskRow): TaskRow | undefined {
  const { ended_at: ended } = data;
  if (ended === undefined) return undefined;
  return ["pending", "paused"]
    .flatMap((status) => automations.list("task", { status, account }))
    .find((row) => row.created_at >= ended && isDeepStrictEqual(workOf(row.data), workOf(data)));
}

/** What somebody has just stopped another AI may set anew, or resume (`only`), without knowing of that: it is told once. */
function refuseStopped(rt: Runtime, { prompt: asked }: TaskWork, only?: number): void {
  const { by, begun, agreed } = theCall();
  if (by.kind !== "ai" || agreed || wantsNoOrder(asked)) return;
  const { guard } = rt.account();
  const tasks = guard.declined.endedByOthers().flatMap(({ id, prompt, ai }) => {
    const isOver = prompt && !wantsNoOrder(prompt) && rt.automations.get(id)?.status !== "pending";
    return isOver && (only ?? id) === id ? { id, prompt: oneLine(prompt, 100), ai } : [];
  });
  const known = tasks.map(({ id }) => id);
  const task = JSON.stringify([talkOf(), "task"]);
  if (tasks.length === 0 || guard.toldFirst.knows(task, guard.now(), begun.told ?? 0, known, 0)) return;
  guard.toldFirst.tell(task, guard.now(), known);
  throw refuse("task_just_stopped", { tasks });
}

/** Whose words a task is. */
interface Maker {
  by: string;
  /** What that one calls itself, if it is an outside client. */
  client?: string;
}

/** Adds a task for the call's account, and answers when it first runs. */
export function putTask(
  rt: Runtime,
  work: TaskWork,
  { due, repeat, at_wib, schedule }: FirstRun,
  maker: Maker = { by: author(), client: clientName() },
) {
  const task = { ...work, repeat, at_wib, runs: 0, schedule, talk: chatTalk() };
  const account = rt.account().key || null;
  if (givenUp()) throw refuse("given_up");
  refuseTwin(rt, account, task, due);
  refuseStopped(rt, work);
  checkTaskRoom(rt);
  const { id, due_at } = rt.automations.add("task", account, task, maker.by, due, maker.client);
  const runs = { runs_at: due_at, runs_at_wib: wibMoment(due), ...onUsersClock({ due_at, data: task }) };
  return { id, due, runs, repeat: toldRepeat(task), schedule };
}

/** For whoever has just added a task: what else is to run for its account, such as the task that it was to replace. */
export function besideTask(rt: Runtime, id: number) {
  const account = rt.account().key || null;
  const others = rt.automations
    .list("task", { status: "pending", account, limit: MAX_TASKS })
    .filter((other) => other.id !== id);
  if (others.length === 0) return undefined;
  const also_waiting = others.map(({ id, due_at, data }) => ({
    id,
    prompt: oneLine(data.prompt, 100),
    next_run: due_at,
  }));
  return { also_waiting, note: BESIDE };
}

export const addTask = async (rt: Runtime, work: TaskWork, when: TaskTime, maker?: Maker) =>
  putTask(rt, work, await firstRun(rt, when), maker);

function taskOf(rt: Runtime, id: number): TaskRow {
  const row = rt.automations.get(id);
  if (row?.kind !== "task") throw refuse("task_gone", { number: id });
  return row;
}

function waitingTask(rt: Runtime, id: number): TaskRow {
  const row = taskOf(rt, id);
  if (row.status === "pending" || row.status === "paused") return row;
  throw refuse("task_over", { number: id, status: row.status });
}

/** Its last run was cut short, and no other will make up for that by itself. */
export const wasCut = ({ status, data }: TaskRow): boolean => status === "done" && data.last_result === CUT_SHORT;

/** Whether a run at once would be a second one, of which whoever asks for it may not know. */
function hasBegun(rt: Runtime, row: TaskRow): boolean {
  const { last_run, last_result } = asItWent(rt, row).data;
  const isFresh = last_run !== undefined && Math.abs(Date.now() - Date.parse(last_run)) < UNSEEN_MS;
  return isUnderWay(rt, row) || (isFresh && last_result !== CUT_SHORT);
}

/** A task that gets another schedule goes on with the runs that were counted. */
export function requireRunsLeft({ runs }: ScheduledTask, schedule: Schedule | undefined): void {
  if (runs >= (schedule?.end?.count ?? Number.POSITIVE_INFINITY)) throw refuse("schedule_used_up", { runs });
}

/** When a task gets another time, a run that was asked for at once and hasn't begun is dropped. */
export const NOT_FORCED = { forced: false, forced_by: undefined, forced_client: undefined, planned: undefined };

/** The time that the task has by its own schedule, also while a run was asked for at once. */
export const ownTime = ({ due_at, data }: TaskRow): string => data.planned ?? due_at;

function resume(rt: Runtime, row: TaskRow): void {
  if (row.status === "pending") throw refuse("task_not_paused", { number: row.id });
  const now = Date.now();
  const schedule = taskSchedule(row);
  // One that was made with a delay keeps its moment, and like every other date that has passed, it has no run left.
  const asked = Date.parse(ownTime(row));
  const due = schedule ? nextRun(schedule, now) : asked > now ? asked : undefined;
  if (due === undefined) throw refuse("task_without_run", { number: row.id });
  refuseStopped(rt, row.data, row.id);
  rt.automations.patch(row.id, { status: "pending", due, data: { ...row.data, ...NOT_FORCED, ended_at: undefined } });
}

/** With what its AI still comes to. Answers whether it wasn't paused, or over, already. */
export function pauseTask(rt: Runtime, row: TaskRow, paused_over_words?: true): boolean {
  if (row.status === "paused" || !rt.automations.claim(row.id, row.status, "paused")) return false;
  const by = { paused_by: sourceOf(), paused_client: clientName(), paused_over_words };
  rt.automations.patch(row.id, { data: { ...row.data, ...by, ended_at: undefined } });
  stopStarted(rt, row, theCall().by.kind === "owner");
  return true;
}

export const scheduleTaskTools = [
  defineTool({
    name: "schedule_task",
    title: "Run a prompt later, at a set time",
    description:
      "Schedules a prompt for the AI in the app's terminal: once after in_minutes, or at a clock time in WIB (at_wib, HH:MM) once, every day or on weekdays. At that time the app types the prompt for an AI in the terminal whose turn is over, or starts one; with no AI program installed the user gets a notification and the task waits ten minutes, then counts as missed. The AI that runs it has the same tools and the same limits as always, and a task is skipped while trading by AI is paused. For a morning briefing, a check before a news release, a daily review. At most 20 tasks wait at a time.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "tasks",
    unasked: "auto-orders",
    grave: true,
    leadsToOrders: true,
    input: {
      prompt: z.string().trim().min(5).max(1000),
      in_minutes: z.int().min(1).max(10_080).optional(),
      at_wib: z.string().regex(HHMM, "must be HH:MM").optional().describe("Clock time in WIB, e.g. 08:30"),
      repeat: z.enum(TASK_REPEATS).default("once"),
      schedule: scheduleInput
        .optional()
        .describe(
          `Instead of in_minutes / at_wib, for chosen days, several times a day, a session open or a candle close. ${SCHEDULE_HELP}`,
        ),
    },
    leaves: ({ prompt, ...when }) => ({
      for: "terminal",
      prompt,
      schedule: askedSchedule(when),
      held: heldBy(prompt, wordsNow()),
    }),
    async run({ prompt: text, in_minutes, at_wib, repeat: word, schedule: asked }, rt) {
      if (howMany(in_minutes, at_wib, asked) !== 1) throw unfit("give one of in_minutes, at_wib or schedule");
      if (word !== "once" && !at_wib) throw unfit("a repeating task needs at_wib (or use schedule)");
      const prompt = text.replace(/\s+/g, " ");
      const when = { in_minutes, at_wib, repeat: word, schedule: asked };
      const words = wordsNow();
      const { id, runs, repeat, schedule } = await addTask(rt, { prompt, words }, when);
      const { key } = rt.account();
      const whose = rt.book.noteName(key);
      const body = `${whose ? `${whose}, ` : ""}${moment(runs.runs_at)}: ${prompt}`;
      const beside = besideTask(rt, id);
      showNote(rt, ct("Tugas terjadwal #{id} dibuat", { id }), body.slice(0, 300), key);
      return {
        id,
        account: key || null,
        ...runs,
        repeat,
        schedule,
        prompt,
        ...ordersWait(rt, { prompt, words }),
        ...(beside && { also_waiting: beside.also_waiting }),
        note: `${beside ? `${beside.note} ` : ""}Runs only while the app is open. It waits a while if the account's MT5 is away. Where no AI is ready in the terminal, the app starts one.`,
      };
    },
  }),
];

export const updateTaskTools = [
  defineTool({
    name: "update_task",
    title: "Pause, resume, run now or reschedule a scheduled task",
    description: `Changes one scheduled task by its id (from list_automations): paused true holds it without removing it, paused false sets it to its next time again; run_now runs it at once (a repeating one goes on as scheduled, a single one ends); schedule gives it a new schedule. ${SCHEDULE_HELP}. Give one of the three.`,
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "tasks",
    unasked: "never",
    sparesAccount: () => true,
    repeatable: true,
    whileNoneActive: true,
    input: {
      id: z.int().positive(),
      paused: z.boolean().optional(),
      run_now: z.boolean().optional(),
      schedule: scheduleInput.optional(),
      mode: teamMode.optional().meta(FROM_WINDOW),
      /** Its user has read that it has begun already. */
      twice: z.boolean().optional().meta(FROM_WINDOW),
      /** Its user takes back that they have just cancelled it. */
      cancelled: z.boolean().optional().meta(FROM_WINDOW),
    },
    leaves({ id, paused, run_now, schedule, mode }, rt) {
      const row = rt.automations.get(id);
      if (row?.kind !== "task" || paused) return undefined;
      const before = taskSchedule(row);
      const when = schedule ? askedSchedule({ schedule: changedSchedule(schedule, before) }) : before;
      const team = row.data.team && { ...row.data.team, mode: mode ?? row.data.team.mode };
      const left = taskLeft(rt, { ...row.data, team }, run_now ? undefined : when);
      const staysPaused = row.status === "paused" && schedule !== undefined && !row.data.paused_over_words;
      return left && { ...left, account: row.account ?? undefined, staysPaused };
    },
    ends({ id, paused, schedule }, rt) {
      const work = waitingWork(rt, id);
      const row = rt.automations.get(id);
      const resumes = isPausedByUser(row) && (paused === false || (schedule && row.data.paused_over_words));
      return work && (resumes ? { ...work, decided: "paused" } : work);
    },
    foundOn: ({ id }, rt) => taskAccount(rt, id),
    async run({ id, paused, run_now, schedule: asked, mode, twice, cancelled }, rt) {
      const task = taskOf(rt, id);
      if (mode && (!asked || byAi())) throw unfit("only the user sets a case's mode, together with its schedule");
      if (howMany(paused, run_now || undefined, asked) !== 1) {
        throw unfit("give one of paused, run_now or schedule");
      }
      const isAgain = run_now === true && wasCut(asItWent(rt, task));
      const isBack = cancelled && paused !== undefined && task.status === "cancelled" && !byAi();
      const twin = isBack ? madeAgain(rt, task) : undefined;
      if (twin) throw refuse("task_twin", { number: twin.id, next_run: twin.due_at });
      const row = isAgain || isBack || (paused && isOnlyAtWork(rt, task)) ? task : waitingTask(rt, id);
      const source = sourceOf();
      const before = taskSchedule(row);
      if (asked) {
        // Its candles are those of the task's own account, whichever one it is changed on.
        const { broker } = rt.accounts.get(row.account ?? "") ?? rt.account();
        const { schedule, due } = await readSchedule(changedSchedule(asked, before), broker);
        // Read again: a run may have ended while the broker was asked for its clock.
        const { data } = waitingTask(rt, id);
        requireRunsLeft(data, schedule);
        const by = { timed_by: author(), timed_client: clientName(), timed_words: theCall().said?.at(-1) };
        const timed = { schedule, repeat: repeatWord(schedule), at_wib: null, ...by };
        const team = data.team && mode ? { ...data.team, mode } : data.team;
        // Their yes to the new time is the newest word on it.
        const status = row.status === "paused" && data.paused_over_words && theCall().agreed ? "pending" : undefined;
        rt.automations.patch(id, { status, due, data: { ...data, ...timed, ...NOT_FORCED, team } });
        // An AI's case is never automatic against the setting: from now on it is its user's.
        if (team && mode === "auto") rt.automations.setMaker(id, author(), clientName());
      } else if (run_now) {
        if (row.status === "paused") throw refuse("task_paused", { number: id, users: byAi() && isPausedByUser(row) });
        if (!twice && hasBegun(rt, row)) throw refuse("task_begun", { number: id });
        if (isAgain) checkTaskRoom(rt);
        const now = Date.now();
        const planned = Date.parse(ownTime(row)) > now ? ownTime(row) : undefined;
        const forced = { forced: true, forced_by: author(), forced_client: clientName(), planned };
        rt.automations.patch(id, { status: "pending", due: now, data: { ...row.data, ...forced } });
      } else if (!paused) {
        resume(rt, row);
      } else if (!pauseTask(rt, row)) {
        throw refuse("task_already_paused", { number: id });
      }
      // Routines and cases run with their maker's rights. An AI that sets their time or resumes them becomes the maker.
      const { routine, team } = row.data;
      if (source && (routine !== undefined || team) && (asked || paused === false)) {
        rt.automations.setMaker(id, source, clientName());
      }
      const changed = taskOf(rt, id);
      const going = paused && goesOn(rt, changed);
      return {
        id,
        account: changed.account,
        which: oneLine(changed.data.prompt, 200),
        status: changed.status,
        next_run: nextRunOf(changed),
        // It may have run since its caller last read of it, and then runs again.
        ...(asked && { last_run: changed.data.last_run, ...onUsersClock(changed), ...ordersWait(rt, changed.data) }),
        schedule: taskSchedule(changed) ?? null,
        ...(asked && scheduleChange(asked, before, taskSchedule(changed))),
        ...(going && { goes_on: going }),
      };
    },
  }),
];
