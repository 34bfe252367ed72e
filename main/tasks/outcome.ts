import type { AutomationOf, ScheduledTask } from "../../core/automation/records.ts";
import { nextRun, type Schedule } from "../../core/automation/schedule.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { wibMoment } from "../../shared/wib.ts";

export type TaskRow = AutomationOf<"task">;

/** So far back the daily report goes. */
const KEEP_DAYS = 31;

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
  why?: readonly Reason[],
): Outcome {
  const runs = data.runs + Number(ran);
  const repeats = schedule !== undefined && schedule.kind !== "once";
  const isLast = !repeats || runs >= (schedule.end?.count ?? Number.POSITIVE_INFINITY);
  const planned = !repeats && !ran && data.planned ? Date.parse(data.planned) : undefined;
  const due = isLast ? planned : nextRun(schedule, now);
  const days = Object.entries({ ...data.days, [wibMoment(now).slice(0, 10)]: result });
  return {
    status: due !== undefined ? "pending" : ran || repeats ? "done" : "missed",
    due,
    data: {
      ...data,
      warned: false,
      forced: false,
      forced_by: undefined,
      forced_client: undefined,
      planned: undefined,
      last_result: result,
      last_why: why,
      days: Object.fromEntries(days.slice(-KEEP_DAYS)),
      runs,
      [ran ? "last_run" : "left_out_at"]: new Date(now).toISOString(),
    },
  };
}
