import { WIB_MS, wibDayStart } from "../../shared/wib.ts";
import type { TaskRepeat } from "./records.ts";
import { DEFAULT_TZ, MIN_EVERY_MIN, type Schedule } from "./schedule-record.ts";
import { HHMM, mins, wallOf, wallToUtc, YMD, ymd } from "./wall-clock.ts";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
/** Clock times of a day, those of `every_min` included. */
const MAX_DAY_TIMES = 60;
/** Most brokers of this market keep UTC+2 or +3. */
const USUAL_SERVER_OFFSET_MIN = 120;

/**
 * When each city's market opens on its own clock, so with its summer time. The trading day of the reports is another
 * thing: it is cut in fixed UTC hours.
 */
const OPENINGS = {
  asia: { zone: "Asia/Tokyo", time: "09:00" },
  london: { zone: "Europe/London", time: "08:00" },
  newyork: { zone: "America/New_York", time: "08:00" },
};
const CANDLES_SEARCHED = 200;
const CANDLE_MS = { H1: HOUR, H4: 4 * HOUR, D1: 24 * HOUR };

const isWorkday = (weekday: number) => weekday >= 1 && weekday <= 5;

/** The clock times of one day of a repeating schedule, in order. */
export function dayTimes({ times = [], every_min: every, until }: Schedule): string[] {
  const day = new Set(times.filter((time) => HHMM.test(time)));
  if (every && until && HHMM.test(until) && day.size > 0) {
    const step = Math.max(MIN_EVERY_MIN, Math.round(every));
    const first = Math.min(...[...day].map(mins));
    for (let at = first + step; at <= mins(until) && day.size < MAX_DAY_TIMES; at += step) {
      day.add([Math.floor(at / 60), at % 60].map((part) => String(part).padStart(2, "0")).join(":"));
    }
  }
  return [...day].sort();
}

/**
 * The first run later than `after`; nothing when no run is left. The end by count is not looked at here: whoever runs
 * the work counts its runs.
 */
export function nextRun(s: Schedule, after: number): number | undefined {
  if (s.kind === "once") return nextOnce(s, after);
  const run = { repeat: nextRepeat, session: nextSession, candle: nextCandle }[s.kind](s, after);
  const isOver = run !== undefined && s.end?.date && ymd(wallOf(s.tz ?? DEFAULT_TZ, run)) > s.end.date;
  return isOver ? undefined : run;
}

export function nextRuns(schedule: Schedule, from: number, count: number): number[] {
  const run = count > 0 ? nextRun(schedule, from) : undefined;
  return run === undefined ? [] : [run, ...nextRuns(schedule, run, count - 1)];
}

function nextOnce({ tz = DEFAULT_TZ, date, time }: Schedule, after: number): number | undefined {
  if (!date || !time || !YMD.test(date) || !HHMM.test(time)) return undefined;
  const [year, month, day] = date.split("-").map(Number);
  const at = wallToUtc(tz, year, month, day, mins(time));
  return at > after ? at : undefined;
}

function nextRepeat(s: Schedule, after: number): number | undefined {
  const zone = s.tz ?? DEFAULT_TZ;
  const times = dayTimes(s).map(mins);
  const today = wallOf(zone, after);
  for (let ahead = 0; ahead <= 8; ahead++) {
    if (!s.days?.includes((today.wd + ahead) % 7)) continue;
    for (const time of times) {
      const at = wallToUtc(zone, today.y, today.mo, today.d + ahead, time);
      if (at > after) return at;
    }
  }
  return undefined;
}

function nextSession(s: Schedule, after: number): number | undefined {
  const { zone, time } = OPENINGS[s.session ?? "london"];
  const offset = (s.offset_min ?? 0) * MINUTE;
  const yesterday = wallOf(zone, after - offset - 24 * HOUR);
  for (let ahead = 0; ahead < 10; ahead++) {
    if (!isWorkday((yesterday.wd + ahead) % 7)) continue;
    const at = wallToUtc(zone, yesterday.y, yesterday.mo, yesterday.d + ahead, mins(time)) + offset;
    if (at > after) return at;
  }
  return undefined;
}

function nextCandle(s: Schedule, after: number): number | undefined {
  const offset = (s.server_offset_min ?? USUAL_SERVER_OFFSET_MIN) * MINUTE;
  const length = CANDLE_MS[s.timeframe ?? "H4"];
  const first = (Math.floor((after + offset) / length) + 1) * length;
  for (let close = first; close < first + CANDLES_SEARCHED * length; close += length) {
    // A candle belongs to the day that it ends in: Friday's last one closes as Saturday begins.
    if (isWorkday(new Date(close - 1).getUTCDay())) return close - offset;
  }
  return undefined;
}

/** The next time that clocks in WIB show `clock`; for "weekdays" not on a Saturday or Sunday. */
export function nextWib(clock: string, repeat: TaskRepeat, from: number): number {
  if (!HHMM.test(clock)) throw new Error("at_wib must be HH:MM, e.g. 08:30");
  let next = wibDayStart(from) + mins(clock) * MINUTE;
  while (next <= from || (repeat === "weekdays" && !isWorkday(new Date(next + WIB_MS).getUTCDay()))) next += 24 * HOUR;
  return next;
}
