import { z } from "zod";
import {
  CANDLE_TFS,
  dayTimes,
  MIN_EVERY_MIN,
  nextRun,
  type Schedule,
  SESSION_IDS,
  scheduleInput,
} from "../../core/automation/schedule.ts";
import { t } from "../../shared/i18n/t.ts";
import { clockDigits } from "../base/format.ts";
import { dateInZone, userZone } from "./zones.ts";

/**
 * The fields of all four kinds at once, so that what was entered under one is still there after a look at another. They may
 * hold what makes no sense yet.
 */
export const editableSchedule = z.object({
  ...scheduleInput.pick({ kind: true, skip: true, missed: true }).shape,
  tz: z.string(),
  date: z.string(),
  time: z.string(),
  days: z.array(z.number()),
  times: z.array(z.string()),
  every_min: z.number().optional(),
  until: z.string().optional(),
  session: z.enum(SESSION_IDS),
  offset_min: z.number(),
  timeframe: z.enum(CANDLE_TFS),
  end: z.object({ date: z.string().optional(), count: z.number().optional() }).optional(),
  server_offset_min: z.number().optional(),
  /** A time that stands in the field for new ones, and isn't added yet. */
  typedTime: z.string().optional(),
});
export type EditableSchedule = z.infer<typeof editableSchedule>;

export const WORK_DAYS = [1, 2, 3, 4, 5];
/** Monday first. */
export const WEEK_ORDER = [...WORK_DAYS, 6, 0];

/** A stored schedule is edited as `{ ...defaultSchedule(team), ...stored }`. */
export function defaultSchedule(team = false): EditableSchedule {
  const tz = userZone();
  return {
    kind: "repeat",
    tz,
    date: dateInZone(tz, 1),
    time: "14:00",
    days: WORK_DAYS,
    times: ["14:00"],
    session: "london",
    offset_min: -15,
    timeframe: "H4",
    missed: "catch_up",
    ...(team && { skip: { busy: true, open_position: false } }),
  };
}

function fieldsOfKind(value: EditableSchedule): Schedule {
  const { kind, every_min, until } = value;
  switch (kind) {
    case "once":
      return { kind, date: value.date, time: value.time };
    case "repeat":
      return {
        kind,
        days: value.days.toSorted((a, b) => a - b),
        times: value.times.toSorted(),
        ...(every_min && until ? { every_min, until } : {}),
      };
    case "session":
      return { kind, session: value.session, offset_min: value.offset_min };
    case "candle":
      return { kind, timeframe: value.timeframe };
  }
}

/** What a tool is sent. Never the broker's offset: the main process reads that itself. */
export function scheduleRequest(value: EditableSchedule, team = false): Schedule {
  const { kind, tz, missed = "catch_up", skip, end: { date, count } = {} } = value;
  return {
    ...fieldsOfKind(value),
    tz,
    missed,
    ...(team && skip && Object.values(skip).includes(true) && { skip }),
    ...(kind !== "once" && (date || count) && { end: { ...(date && { date }), ...(count && { count }) } }),
  };
}

function repeatProblem({ days, times, typedTime, every_min: every, until }: EditableSchedule): string | undefined {
  if (typedTime && !times.includes(typedTime)) {
    return t("Tekan Tambah jam untuk memakai {time}, atau kosongkan isiannya.", { time: clockDigits(typedTime) });
  }
  if (days.length === 0) return t("Pilih paling sedikit satu hari.");
  if (times.length === 0) return t("Tambahkan paling sedikit satu jam.");
  if (every === undefined || (every >= MIN_EVERY_MIN && until && until > times.toSorted()[0])) return undefined;
  return t("Pengulangan: paling cepat tiap 30 menit, dan jam akhirnya harus setelah jam pertama.");
}

/** The first thing that is wrong with it, for the person who edits it. */
export function validateSchedule(value: EditableSchedule, now = Date.now()): string | undefined {
  const isOver = () => nextRun(value, now) === undefined;
  if (value.kind === "once") {
    if (!value.date || !value.time) return t("Isi tanggal dan jamnya.");
    return isOver() ? t("Tanggal dan jam itu sudah lewat.") : undefined;
  }
  const problem = value.kind === "repeat" ? repeatProblem(value) : undefined;
  return problem ?? (value.end?.date && isOver() ? t("Tanggal berakhirnya sudah lewat.") : undefined);
}

const CANDLES_A_WEEK = { H1: 120, H4: 30, D1: 5 };

export function runsPerWeek(schedule: Schedule): number {
  switch (schedule.kind) {
    case "once":
      return 1;
    case "repeat":
      return (schedule.days?.length ?? 0) * dayTimes(schedule).length;
    case "session":
      return WORK_DAYS.length;
    case "candle":
      return CANDLES_A_WEEK[schedule.timeframe ?? "H4"];
  }
}
