import type { AutomationOf, ScheduledTask } from "../../core/automation/records.ts";
import { nextRun, type Schedule } from "../../core/automation/schedule.ts";

export type TaskRow = AutomationOf<"task">;

interface Outcome {
  status: "pending" | "done" | "missed";
  /** The next run. */
  due?: number;
  data: ScheduledTask;
}

/** What becomes of a task whose time has come; `ran` is false when this run was left out. */
export function outcome(
  { data }: TaskRow,
  schedule: Schedule | undefined,
  result: string,
  ran: boolean,
  now: number,
): Outcome {
  const runs = data.runs + Number(ran);
  const repeats = schedule !== undefined && schedule.kind !== "once";
  const isLast = !repeats || runs >= (schedule.end?.count ?? Number.POSITIVE_INFINITY);
  const due = isLast ? undefined : nextRun(schedule, now);
  return {
    status: due !== undefined ? "pending" : ran || repeats ? "done" : "missed",
    due,
    data: {
      ...data,
      warned: false,
      forced: false,
      forced_by: undefined,
      forced_client: undefined,
      last_result: result,
      runs,
      [ran ? "last_run" : "left_out_at"]: new Date(now).toISOString(),
    },
  };
}
