import { type AutomationOf, CUT_SHORT, type MissedRuns, type ScheduledTask } from "../../core/automation/records.ts";
import { nextRun, type Schedule } from "../../core/automation/schedule.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { wibMoment } from "../../shared/wib.ts";

export type TaskRow = AutomationOf<"task">;

/** Its account's terminal, that account on the screen, or a place among the team's cases. */
export type Lack = "mt5" | "screen" | "place";

/** So far back the daily report goes. */
const KEEP_DAYS = 31;
const DAY_MS = 86_400_000;

/** Nobody can tell afterwards which of the two it was. */
export const NOT_THERE = "missed: the app was not open, or the computer slept, at its time";

const dayOf = (at: number): string => wibMoment(at).slice(0, 10);

/**
 * Of the runs that have come due since a repeating task's last look only the newest may still be made: the task moves on to
 * it. Nothing if there is only one.
 */
export function passOver(
  { due_at: from, data }: TaskRow,
  schedule: Schedule | undefined,
  now: number,
): { due: number; data: ScheduledTask; missed: MissedRuns } | undefined {
  const days = { ...data.days };
  const first = Date.parse(from);
  let [to, due] = [first, first];
  const since = Math.max(first, now - KEEP_DAYS * DAY_MS);
  for (let at = schedule && nextRun(schedule, since); at !== undefined && at <= now; at = nextRun(schedule!, at)) {
    days[dayOf(due)] = NOT_THERE;
    [to, due] = [due, at];
  }
  return due === first ? undefined : { due, data: { ...data, days }, missed: { from, to: new Date(to).toISOString() } };
}

interface Outcome {
  status: "pending" | "done" | "missed";
  /** The next run. */
  due?: number;
  data: ScheduledTask;
}

/** What becomes of a task whose time has come; `ran` is false when this run was left out. */
export function outcome(
  row: TaskRow,
  schedule: Schedule | undefined,
  result: string,
  ran: boolean,
  now: number,
  why?: readonly Reason[],
): Outcome {
  const { data } = row;
  const runs = data.runs + Number(ran);
  const repeats = schedule !== undefined && schedule.kind !== "once";
  const isLast = !repeats || runs >= (schedule.end?.count ?? Number.POSITIVE_INFINITY);
  const planned = !repeats && !ran && data.planned ? Date.parse(data.planned) : undefined;
  const due = isLast ? planned : nextRun(schedule, now);
  // A run that was left out belongs to the day of its time, however late that was noticed.
  const days = Object.entries({ ...data.days, [dayOf(ran ? now : Date.parse(row.due_at))]: result });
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
      run: undefined,
      again: undefined,
      last_result: result,
      last_why: why,
      refused: undefined,
      days: Object.fromEntries(days.slice(-KEEP_DAYS)),
      runs,
      [ran ? "last_run" : "left_out_at"]: new Date(now).toISOString(),
    },
  };
}

/** What a task keeps of its last run when that was cut short, after its AI had `sent` so many orders. */
export function cutShort(data: ScheduledTask, sent: number): ScheduledTask {
  const day = data.last_run && dayOf(Date.parse(data.last_run));
  const days = day ? { ...data.days, [day]: CUT_SHORT } : data.days;
  return { ...data, run: undefined, last_result: CUT_SHORT, last_why: undefined, cut_sent: sent, days };
}
