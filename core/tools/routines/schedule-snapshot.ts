import { isDeepStrictEqual } from "node:util";
import type { AutomationOf, ScheduledTask } from "../../automation/records.ts";
import type { Runtime } from "../../runtime.ts";
import { cancelHanded } from "../agent/started.ts";
import { scheduleOf } from "./schedule.ts";

type Written = Pick<ScheduledTask, "prompt" | "routine" | "from_routine" | "repeat" | "at_wib" | "schedule">;

/** A task that waits to play a routine, or to give an AI what one has handed on: all that somebody writes of it. */
export interface RoutineTask extends Pick<AutomationOf<"task">, "id" | "status" | "created_by" | "client"> {
  /** The id of its routine. */
  of?: number;
  data: Written;
}

/** With their routines, so that both can be put back as they were. */
export function routineTasks({ automations, routines }: Runtime): RoutineTask[] {
  const waiting = ["pending", "paused"].flatMap((status) => automations.list("task", { status }));
  return waiting.flatMap(({ id, status, created_by, client, data }) => {
    const { prompt, routine, from_routine, repeat, at_wib, schedule } = data;
    const name = routine ?? from_routine;
    if (name === undefined) return [];
    const written = { prompt, routine, from_routine, repeat, at_wib, schedule };
    return { id, status, created_by, client, of: routines.get(name)?.id, data: written };
  });
}

/**
 * Makes those tasks what they were `before` a piece of work that left them as `after`, and answers how many. What is no
 * longer so `now` stays. Their routines go back first.
 */
export function restoreRoutineTasks(
  rt: Runtime,
  before: readonly RoutineTask[],
  after: readonly RoutineTask[],
  now: readonly RoutineTask[],
): number {
  const { automations, routines } = rt;
  const find = (tasks: readonly RoutineTask[], id: number) => tasks.find((task) => task.id === id);
  const isLeft = ({ id }: RoutineTask) => isDeepStrictEqual(find(now, id), find(after, id));
  const isNew = ({ id }: RoutineTask) => !find(before, id);
  // These first: a routine has one schedule at most.
  const added = after.filter((task) => isNew(task) && isLeft(task));
  for (const { id } of added) {
    const row = automations.get(id);
    if (row && automations.cancel(id)) cancelHanded(rt, row);
  }
  const back = before.filter(isLeft).filter(({ id, of, data, status, created_by, client }) => {
    const row = automations.get(id);
    const name = data.routine ?? data.from_routine ?? "";
    // It may have run meanwhile, or its routine have got another schedule.
    if (row?.kind !== "task" || !["pending", "paused", "cancelled"].includes(row.status)) return false;
    if (routines.get(name)?.id !== of) return false;
    if (data.routine !== undefined && ![undefined, id].includes(scheduleOf(automations, name)?.id)) return false;
    automations.patch(id, { status, data: { ...row.data, ...data, ended_at: undefined } });
    automations.setMaker(id, created_by, client);
    return true;
  });
  return added.length + back.length;
}
