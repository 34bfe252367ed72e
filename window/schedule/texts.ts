/*
 * Puts a schedule into the short sentences a user reads: its days and times, its end, its next run
 * by the computer's own clock, and a notice that a changed schedule would run again.
 * `scheduleText` chooses by kind and leaves repeating and session schedules to helpers, which
 * share the wording of days and zones. Instants come from `nextRun` and become clock times through
 * `wallOf` in a given zone. Nothing is stored between calls; the current time is a parameter, so a
 * text holds for the moment it was made.
 */
import { DEFAULT_TZ, nextRun, nextRuns, type Schedule, wallOf } from "../../core/automation/schedule.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { clockDigits, monthShort, weekdayLong, weekdayShort } from "../base/format.ts";
import { runsPerWeek, WEEK_ORDER, WORK_DAYS } from "./editable.ts";
import { automationTimeText } from "./time-text.ts";
import { userZone, zoneLabel } from "./zones.ts";

const KIND_LABELS: Record<Schedule["kind"], Phrase> = {
  once: "Sekali",
  repeat: "Berulang",
  session: "Sesi pasar",
  candle: "Candle tutup",
};
export const scheduleKindLabel = (kind: Schedule["kind"]): string => t(KIND_LABELS[kind]);

const SESSION_NAMES = { asia: "Asia", london: "London", newyork: "New York" };
export const sessionName = (session: Schedule["session"] = "london"): string => SESSION_NAMES[session];

/**
 * The sign picks the phrase and the number is shown without it: -15 gives "15 menit sebelum buka",
 * 15 gives "15 menit sesudah buka". Zero has its own phrase.
 */
export function sessionOffsetLabel(minutes: number): string {
  if (minutes === 0) return t("saat buka");
  return t(minutes < 0 ? "{n} menit sebelum buka" : "{n} menit sesudah buka", { n: Math.abs(minutes) });
}

function clockInZone(zone: string, at: number): string {
  const { h, mi } = wallOf(zone, at);
  // Hour 8 and minute 5 are padded to "08:05" before `clockDigits` gets them.
  return clockDigits([h, mi].map((part) => String(part).padStart(2, "0")).join(":"));
}

/** "Sen 5 Jan 08.30". */
export function runTimeText(zone: string, at: number): string {
  const { wd, d, mo } = wallOf(zone, at);
  // `mo` counts months from 1, `monthShort` from 0.
  return `${weekdayShort(wd)} ${d} ${monthShort(mo - 1)} ${clockInZone(zone, at)}`;
}

function scheduleDaysText(days: readonly number[]): string {
  // Filtering the week rather than `days` puts the days in week order and drops duplicates.
  const chosen = WEEK_ORDER.filter((day) => days.includes(day));
  if (chosen.length === WEEK_ORDER.length) return t("Setiap hari");
  const names = chosen.map(weekdayLong);
  const last = chosen.length - 1;
  // A span has at least three days and no gap. Five days in a row have `last` 4 and places 4
  // apart, so they read "from sampai to"; with one day missing between, the places are 5 apart and
  // the names are listed. No days at all give an empty text.
  const isSpan = last > 1 && WEEK_ORDER.indexOf(chosen[last]) - WEEK_ORDER.indexOf(chosen[0]) === last;
  return isSpan ? t("{from} sampai {to}", { from: names[0], to: names[last] }) : names.join(", ");
}

function repeatText({ tz, days = [], times = [], every_min: every, until }: Schedule): string {
  // `toSorted` leaves the schedule's own array as it is. The order is that of text, so it is the
  // order of time only while hours have two digits.
  const clocks = times.toSorted().map(clockDigits);
  // Three times read "a, b dan c". With a single one the first part is empty and is filtered out,
  // so no "dan" appears.
  const time = [clocks.slice(0, -1).join(", "), clocks.at(-1)].filter(Boolean).join(` ${t("dan")} `);
  const text = `${scheduleDaysText(days)} ${t("pukul {time} {zone}", { time, zone: zoneLabel(tz) })}`;
  if (!every || !until) return text;
  return `${text}, ${t("lalu tiap {n} menit sampai {until}", { n: every, until: clockDigits(until) })}`;
}

/** The session's time of day changes with its city's summer time, so only that of the next run is named. */
function sessionText(schedule: Schedule, now: number): string {
  const { tz = DEFAULT_TZ, session, offset_min: offset = 0 } = schedule;
  const around = offset < 0 ? "{n} menit sebelum sesi {name} buka" : "{n} menit sesudah sesi {name} buka";
  const opening = t(offset === 0 ? "Saat sesi {name} buka" : around, {
    n: Math.abs(offset),
    name: sessionName(session),
  });
  const text = `${opening}, ${scheduleDaysText(WORK_DAYS)}`;
  // The end is taken out, so the clock time named doesn't depend on it; `scheduleEndText` tells
  // the end.
  const run = nextRun({ ...schedule, end: undefined }, now);
  if (run === undefined) return text;
  return `${text} (${t("yaitu {time} {zone}", { time: clockInZone(tz, run), zone: zoneLabel(tz) })})`;
}

/** A schedule in one line of words. */
export function scheduleText(schedule: Schedule, now = Date.now()): string {
  const { tz = DEFAULT_TZ, timeframe = "H4" } = schedule;
  switch (schedule.kind) {
    case "once": {
      // Searching from the beginning of time also finds a run that has passed, so its date can
      // still be told.
      const run = nextRun(schedule, Number.NEGATIVE_INFINITY);
      if (run === undefined) return t("Sekali");
      return t("Sekali, {when} {zone}", { when: runTimeText(tz, run), zone: zoneLabel(tz) });
    }
    case "repeat":
      return repeatText(schedule);
    case "session":
      return sessionText(schedule, now);
    case "candle":
      return `${t("Tiap candle {tf} tutup", { tf: timeframe })}, ${scheduleDaysText(WORK_DAYS)}`;
  }
}

/**
 * When it runs next by this computer's clock, and on which weekdays if those are others there; empty where the schedule's own
 * clock shows the same time.
 */
export function ownClockText(schedule: Schedule, now = Date.now(), own = userZone()): string {
  // Of a candle's schedule no clock is named.
  const run = schedule.kind === "candle" ? undefined : nextRun(schedule, now);
  if (run === undefined) return "";
  const here = runTimeText(own, run);
  // The written times are compared, not the zone names: two zones with the same clock at that
  // moment count as one.
  if (here === runTimeText(schedule.tz ?? DEFAULT_TZ, run)) return "";
  const { kind, days = [] } = schedule;
  const week = kind === "repeat" ? nextRuns(schedule, now, runsPerWeek(schedule)) : [];
  // A run on Monday at 23:30 in Jakarta is on Tuesday at 00:30 in Makassar. If Tuesday isn't among
  // the schedule's days, the weekdays here are added in brackets. For other kinds `week` is empty,
  // `every` is then true, and the time stands alone.
  const daysHere = week.map((at) => wallOf(own, at).wd);
  const times = daysHere.every((day) => days.includes(day)) ? here : `${here} (${scheduleDaysText(daysHere)})`;
  return `${t("Berikutnya, menurut jam komputer ini: {times}", { times })}.`;
}

/**
 * For whoever changes the schedule of what has run since they began: with the new one it would run again before its `next`
 * time. Nothing where it wouldn't.
 */
export function runsAgainText(
  schedule: Schedule,
  next: string | null | undefined,
  now = Date.now(),
): string | undefined {
  const run = nextRun(schedule, now);
  if (run === undefined || !next || run >= Date.parse(next)) return undefined;
  return t(
    "Ini sudah berjalan sejak Anda membuka jadwalnya, dan dengan jadwal baru akan berjalan lagi: {time}. Simpan lagi kalau memang mau dijalankan lagi.",
    { time: automationTimeText(run) },
  );
}

/** Empty when it has no end. */
export function scheduleEndText({ kind, end }: Schedule): string {
  if (kind === "once") return "";
  const date = end?.date?.split("-").reverse().join("/");
  // A count of 0 is treated like no count.
  const n = end?.count;
  if (date && n) return t("Berakhir {date}, atau sebelumnya bila sudah {n} kali.", { date, n });
  if (date) return t("Berakhir {date}.", { date });
  return n ? t("Berakhir setelah {n} kali.", { n }) : "";
}
