import { refuse } from "../../shared/refusals/refusals.ts";
import { wibMoment } from "../../shared/wib.ts";
import type { Broker } from "../broker/broker.ts";
import { serverUtcOffsetHours } from "../broker/server-time.ts";
import { nextRun, nextWib } from "./next-run.ts";
import type { TaskRepeat } from "./records.ts";
import { DEFAULT_TZ, type Schedule, scheduleProblem } from "./schedule-record.ts";
import { HHMM, wallOf, ymd } from "./wall-clock.ts";

export * from "./next-run.ts";
export * from "./schedule-record.ts";
export * from "./wall-clock.ts";

/** No clock on earth is further from UTC, but a terminal that has not logged in yet shows 1970. */
const FURTHEST_OFFSET_MIN = 14 * 60;

type AccountReader = Pick<Broker, "getAccount">;

/** What the broker's clock is ahead of UTC, in minutes, to the quarter hour. */
export async function serverOffsetMin(broker: AccountReader): Promise<number> {
  const { server_time: serverTime } = await broker.getAccount();
  const offset = serverUtcOffsetHours(serverTime, Date.now(), 4) * 60;
  if (!(Math.abs(offset) <= FURTHEST_OFFSET_MIN)) throw refuse("schedule_needs_mt5");
  return offset;
}

function soundSchedule(raw: Schedule): Schedule {
  const schedule = { ...raw, tz: raw.tz ?? DEFAULT_TZ };
  const problem = scheduleProblem(schedule);
  if (problem) throw refuse("schedule_unfit", { rule: problem });
  return schedule;
}

/** Completes a caller's record and finds its first run; throws what is wrong with it. */
export async function readSchedule(
  raw: Schedule,
  broker?: AccountReader,
  now: number = Date.now(),
): Promise<{ schedule: Schedule; due: number }> {
  const schedule: Schedule = { ...soundSchedule(raw), missed: raw.missed ?? "catch_up" };
  if (schedule.kind === "candle") {
    if (!broker) throw refuse("schedule_needs_mt5");
    schedule.server_offset_min = await serverOffsetMin(broker);
  }
  return { schedule, due: firstOf(schedule, now) };
}

function firstOf(schedule: Schedule, now: number): number {
  const due = nextRun(schedule, now);
  if (due === undefined) throw refuse("schedule_over");
  return due;
}

/** The schedule of a task from before there were schedules: a word and a clock time in WIB. */
export function legacySchedule(
  repeat: string | undefined,
  atWib: string | null | undefined,
  dueAt: string,
): Schedule | undefined {
  if (!atWib || !HHMM.test(atWib)) return undefined;
  if (repeat === "once") {
    return { kind: "once", tz: DEFAULT_TZ, date: ymd(wallOf(DEFAULT_TZ, Date.parse(dueAt))), time: atWib };
  }
  const days = repeat === "daily" ? [0, 1, 2, 3, 4, 5, 6] : [1, 2, 3, 4, 5];
  return { kind: "repeat", tz: DEFAULT_TZ, days, times: [atWib] };
}

interface AskedTime {
  in_minutes?: number;
  at_wib?: string;
  repeat?: TaskRepeat;
  schedule?: Schedule;
}

/** When work begins that is asked for like this; nothing if that is at once. Throws what is wrong with a schedule. */
export function askedSchedule({ in_minutes, at_wib, repeat = "once", schedule }: AskedTime): Schedule | undefined {
  const now = Date.now();
  if (schedule) {
    const sound = soundSchedule(schedule);
    // Nobody has asked yet for the broker's clock, by which candles close.
    if (sound.kind !== "candle") firstOf(sound, now);
    return sound;
  }
  if (!at_wib && !in_minutes) return undefined;
  const due = at_wib ? nextWib(at_wib, repeat, now) : now + (in_minutes ?? 0) * 60_000;
  return legacySchedule(at_wib ? repeat : "once", wibMoment(due).slice(11), new Date(due).toISOString());
}

interface TaskTimes {
  due_at: string;
  data: { schedule?: Schedule; repeat?: string; at_wib?: string | null; planned?: string };
}

/** When a task of the automation store runs; nothing for one that was made with a delay in minutes. */
export function taskSchedule({ due_at: dueAt, data }: TaskTimes): Schedule | undefined {
  return data.schedule ?? legacySchedule(data.repeat, data.at_wib, data.planned ?? dueAt);
}

/** The word that sums a schedule up in a task's `repeat`, for versions of the program that know no schedules. */
export function repeatWord({ kind, days = [] }: Schedule): "once" | "daily" | "weekdays" {
  if (kind === "once") return "once";
  const isWorkweek = kind === "repeat" && days.length === 5 && [1, 2, 3, 4, 5].every((day) => days.includes(day));
  return isWorkweek ? "weekdays" : "daily";
}

/** The same for an answer: nothing where no word tells on which days it runs. */
export function toldRepeat({ repeat, schedule }: { repeat: TaskRepeat; schedule?: Schedule }): TaskRepeat | undefined {
  const isEachDay = schedule?.kind === "repeat" && new Set(schedule.days).size === 7;
  return !schedule || repeat !== "daily" || isEachDay ? repeat : undefined;
}
