import { z } from "zod";
import { because, refuse } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { type RoutineStep, routineNameKey } from "../../../shared/routines.ts";
import { TASK_REPEATS } from "../../automation/records.ts";
import {
  askedSchedule,
  HHMM,
  SCHEDULE_HELP,
  scheduleInput,
  taskSchedule,
  toldRepeat,
} from "../../automation/schedule.ts";
import type { AutomationStore } from "../../automation/store.ts";
import { author, clientName, isWrittenByAi } from "../../call/call.ts";
import type { Runtime } from "../../runtime.ts";
import { changedSchedule } from "../agent/changed-schedule.ts";
import { handedOn, stopStarted, stopTrades } from "../agent/started.ts";
import {
  type FirstRun,
  firstRun,
  hasTaskRoom,
  MAX_TASKS,
  NOT_FORCED,
  nextRunOf,
  onUsersClock,
  putTask,
  requireRunsLeft,
  type TaskTime,
} from "../agent/tasks.ts";
import { routineLeft } from "../work-left.ts";

/** A routine's schedule is a scheduled task that names it. A routine has one at most. */

const clockTime = z.strictObject({
  at_wib: z.string().regex(HHMM, "must be HH:MM").describe("Clock time in WIB, e.g. 08:30"),
  repeat: z.enum(TASK_REPEATS).optional(),
});

export const routineSchedule = z
  .union([scheduleInput, clockTime])
  .nullish()
  .describe(
    `Plays the routine by itself: { at_wib: "HH:MM", repeat: once | daily | weekdays }, or a full ${SCHEDULE_HELP}. null removes the schedule; omit it to leave the schedule as it is. A scheduled routine plays only while the app is open.`,
  );

const playing = (name: string) => ({ prompt: `Play routine: ${name}`, routine: name });

export function scheduleOf(automations: AutomationStore, name: string) {
  return ["pending", "paused"]
    .flatMap((status) => automations.list("task", { status }))
    .find(({ data: { routine } }) => routine !== undefined && routineNameKey(routine) === routineNameKey(name));
}

export function scheduleView({ automations, accounts }: Runtime, name: string) {
  const task = scheduleOf(automations, name);
  if (!task) return null;
  return {
    account: accounts.has(task.account ?? "") ? task.account : null,
    at_wib: task.data.at_wib ?? null,
    repeat: toldRepeat(task.data),
    schedule: taskSchedule(task) ?? null,
    paused: task.status === "paused",
    next: nextRunOf(task),
    ...(task.status === "pending" && onUsersClock(task)),
    task: task.id,
    runs: task.data.runs,
  };
}

/** The time that is meant for a routine, which may be scheduled already. */
function timeOf(rt: Runtime, name: string, asked: NonNullable<z.output<typeof routineSchedule>>): TaskTime {
  const task = scheduleOf(rt.automations, name);
  const before = task && taskSchedule(task);
  if ("kind" in asked) return { schedule: changedSchedule(asked, before), repeat: "once" };
  const { at_wib, repeat = (isWrittenByAi() && task?.data.repeat) || "weekdays" } = asked;
  // A plain time of day has nothing else to keep.
  if (!before || !task?.data.schedule || !isWrittenByAi()) return { at_wib, repeat };
  const days = asked.repeat === undefined && before.kind === "repeat" && { days: before.days };
  return { schedule: changedSchedule({ ...askedSchedule({ at_wib, repeat })!, ...days }, before), repeat: "once" };
}

/** When a routine plays by itself once it has been saved with this. */
export function scheduleAfter(rt: Runtime, name: string, asked: z.output<typeof routineSchedule>) {
  if (asked) return askedSchedule(timeOf(rt, name, asked));
  const kept = asked === undefined ? scheduleOf(rt.automations, name) : undefined;
  return kept && taskSchedule(kept);
}

/** The task that goes on with a new schedule. One of an account that was removed doesn't. */
function goesOnWith(rt: Runtime, name: string) {
  const task = scheduleOf(rt.automations, name);
  return task?.account === rt.account().key ? task : undefined;
}

export async function readRoutineSchedule(
  rt: Runtime,
  name: string,
  asked: NonNullable<z.output<typeof routineSchedule>>,
): Promise<FirstRun> {
  const first = await firstRun(rt, timeOf(rt, name, asked));
  const task = goesOnWith(rt, name);
  if (task) requireRunsLeft(task.data, first.schedule);
  return first;
}

/** The account on which a routine is scheduled, if that is another than this one. */
function scheduledElsewhere(rt: Runtime, name: string, here: string): string | undefined {
  const account = scheduleView(rt, name)?.account;
  return account && account !== here ? rt.book.nameOf(account) : undefined;
}

/**
 * A routine belongs to no account, but what it is made of plays on its schedule's, and may lead to orders there. So one
 * that is scheduled is changed and deleted only for that account, whichever one is on the screen.
 */
export function requireItsAccount(rt: Runtime, name: string): void {
  const account = scheduledElsewhere(rt, name, rt.account().key);
  if (account) throw refuse("routine_scheduled_elsewhere", { name, account });
}

/** Who says "play it" may mean the account on which it is scheduled. */
export function mayMeanItsAccount(rt: Runtime, name: string, now: string): Reason | undefined {
  const account = scheduledElsewhere(rt, name, now);
  return account ? because("routine_meant_elsewhere", { name, account, now: rt.book.nameOf(now) }) : undefined;
}

/** Whoever saves a routine's steps becomes its task's maker: an AI's steps must not run with the user's rights. */
export function takeOverSchedule({ automations }: Runtime, name: string): void {
  const task = scheduleOf(automations, name);
  if (task) automations.setMaker(task.id, author(), clientName());
}

/** The schedule of a routine that gets another name goes on under that, and so does the prompt that it handed on. */
export function renameSchedule(rt: Runtime, from: string, to: string): void {
  const { automations } = rt;
  const task = scheduleOf(automations, from);
  if (task) automations.patch(task.id, { data: { ...task.data, ...playing(to) } });
  for (const { id, data } of handedOn(rt, from)) automations.patch(id, { data: { ...data, from_routine: to } });
}

/**
 * A prompt that still waits for an AI follows the steps of its routine: it is corrected with them, in the name of who did
 * that, and goes with them.
 */
export function correctHanded(rt: Runtime, name: string, steps: readonly RoutineStep[] = []): void {
  const { automations } = rt;
  const prompt = routineLeft({ steps })?.prompt;
  for (const { id, status, data } of handedOn(rt, name)) {
    if (prompt === undefined && rt.hooks.worksOnTask(id)) stopTrades(rt, id);
    if (status !== "pending" && status !== "paused") continue;
    if (prompt === undefined) automations.cancel(id);
    else if (prompt !== data.prompt) {
      automations.patch(id, { data: { ...data, prompt } });
      automations.setMaker(id, author(), clientName());
    }
  }
}

/**
 * A schedule that is changed keeps the runs that were counted: an AI isn't asked for an order more often than its end allows.
 * Where there is a new task instead, the old one goes first, so that its place is free, and the new one stays paused if the
 * old one was. With null there is none.
 */
export function replaceSchedule(rt: Runtime, name: string, first: FirstRun | null): void {
  const kept = first && goesOnWith(rt, name);
  if (kept) {
    const { due, repeat, at_wib, schedule } = first;
    rt.automations.patch(kept.id, { due, data: { ...kept.data, repeat, at_wib, schedule, ...NOT_FORCED } });
    rt.automations.setMaker(kept.id, author(), clientName());
    return;
  }
  const old = scheduleOf(rt.automations, name);
  if (old) rt.automations.cancel(old.id);
  if (old && !first) stopStarted(rt, old);
  if (!first) return;
  if (!hasTaskRoom(rt)) {
    throw refuse("routine_without_schedule", { most: MAX_TASKS });
  }
  const { id } = putTask(rt, playing(name), first);
  if (old?.status === "paused") rt.automations.claim(id, "pending", "paused");
}
