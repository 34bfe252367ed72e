import { isDeepStrictEqual } from "node:util";
import { onlyEnds } from "../../../shared/no-order.ts";
import { mayEnter } from "../../../shared/takes-back.ts";
import { wibMoment } from "../../../shared/wib.ts";
import { showNote, tellLeftOut } from "../../automation/outcome.ts";
import type { AutomationOf, ScheduledTask } from "../../automation/records.ts";
import { nextRun, taskSchedule } from "../../automation/schedule.ts";
import type { Runtime } from "../../runtime.ts";
import { ct } from "../../text/ct.ts";
import { scheduleOf } from "../routines/schedule.ts";
import { stopStarted } from "./started.ts";
import { madeAgain, NOT_FORCED, ownTime } from "./tasks.ts";

type Written = Pick<ScheduledTask, "prompt" | "routine" | "from_routine" | "team" | "repeat" | "at_wib" | "schedule"> &
  Pick<
    ScheduledTask,
    "paused_by" | "paused_client" | "paused_over_words" | "timed_by" | "timed_client" | "timed_words"
  >;

/** A scheduled task that waits or is paused: all that somebody writes of it. */
export interface WaitingTask extends Pick<AutomationOf<"task">, "id" | "status" | "created_by" | "client"> {
  /** The id of the routine that it plays, or that has handed it on to an AI. */
  of?: number;
  /** When it runs, if only once. The program itself moves the others on. */
  at?: string;
  data: Written;
}

/** Whether it plays a routine, or gives an AI what one has handed on. */
export const isOfRoutine = ({ data }: WaitingTask): boolean => (data.routine ?? data.from_routine) !== undefined;

/** So that they can be put back as they were. */
export function waitingTasks({ automations, routines }: Runtime): WaitingTask[] {
  const waiting = ["pending", "paused"].flatMap((status) => automations.list("task", { status }));
  return waiting.map((row) => {
    const { id, status, created_by, client } = row;
    const { prompt, routine, from_routine, team, repeat, at_wib, schedule } = row.data;
    const { paused_by, paused_client, paused_over_words, timed_by, timed_client, timed_words } = row.data;
    const by = { paused_by, paused_client, paused_over_words, timed_by, timed_client, timed_words };
    const name = routine ?? from_routine;
    const repeats = (taskSchedule(row)?.kind ?? "once") !== "once";
    return {
      ...{ id, status, created_by, client },
      of: name === undefined ? undefined : routines.get(name)?.id,
      at: repeats ? undefined : ownTime(row),
      data: { prompt, routine, from_routine, team, repeat, at_wib, schedule, ...by },
    };
  });
}

/** Nobody wants an order by a press that only puts something back. */
function missed(data: ScheduledTask, due: number) {
  const result = "missed: an AI had cancelled or changed it at its time";
  const days = { ...data.days, [wibMoment(due).slice(0, 10)]: result };
  const left_out_at = new Date().toISOString();
  return { status: "missed", due, data: { ...data, last_result: result, last_why: undefined, left_out_at, days } };
}

/**
 * Makes those tasks what they were `before` a piece of work that left them as `after`, and answers which. What is no longer so
 * `now` stays, one whose only time has passed has missed it, and `twins` are those that somebody has made anew. Their routines
 * go back first.
 */
export function restoreTasks(
  rt: Runtime,
  before: readonly WaitingTask[],
  after: readonly WaitingTask[],
  now: readonly WaitingTask[],
): { back: WaitingTask[]; twins: { task: WaitingTask; twin: number }[]; waits: boolean } {
  const { automations, routines } = rt;
  const find = (tasks: readonly WaitingTask[], id: number) => tasks.find((task) => task.id === id);
  const isLeft = ({ id }: WaitingTask) => isDeepStrictEqual(find(now, id), find(after, id));
  const isNew = ({ id }: WaitingTask) => !find(before, id);
  // These first: a routine has one schedule at most.
  const added = after.filter((task) => isNew(task) && isLeft(task));
  for (const { id } of added) {
    const row = automations.get(id);
    if (row && automations.cancel(id)) stopStarted(rt, row);
  }
  const twins: { task: WaitingTask; twin: number }[] = [];
  let waits = false;
  const back = before.filter(isLeft).filter((task) => {
    const { id, of, at, data, status, created_by, client } = task;
    const row = automations.get(id);
    const name = data.routine ?? data.from_routine ?? "";
    // It may have run meanwhile, or its routine have got another schedule.
    if (row?.kind !== "task" || !["pending", "paused", "cancelled"].includes(row.status)) return false;
    const twin = row.status === "cancelled" ? madeAgain(rt, row) : undefined;
    if (twin) twins.push({ task, twin: twin.id });
    if (twin) return false;
    if (routines.get(name)?.id !== of) return false;
    if (data.routine !== undefined && ![undefined, id].includes(scheduleOf(automations, name)?.id)) return false;
    const schedule = taskSchedule({ due_at: row.due_at, data });
    const due = at === undefined && schedule ? nextRun(schedule, Date.now()) : Date.parse(at ?? row.due_at);
    if (due === undefined) return false;
    const now = { ...NOT_FORCED, ended_at: undefined, put_back: true } as const;
    const written = { ...row.data, ...data, ...now };
    const isPast = at !== undefined && status === "pending" && due <= Date.now();
    // Whoever wants their chart back may have had the AI cancel this order for good.
    const isHeld =
      status === "pending" && !isPast && (data.team !== undefined || (mayEnter(data.prompt) && !onlyEnds(data.prompt)));
    waits ||= isHeld;
    automations.patch(id, isPast ? missed(written, due) : { status: isHeld ? "paused" : status, due, data: written });
    automations.setMaker(id, created_by, client);
    if (isPast) {
      tellLeftOut(rt, id);
      const gone = ct("Waktunya sudah lewat, jadi tidak berjalan lagi: {prompt}", { prompt: data.prompt });
      showNote(rt, ct("Tugas terjadwal #{id}", { id }), gone, row.account);
    }
    return true;
  });
  return { back: [...added, ...back], twins, waits };
}
