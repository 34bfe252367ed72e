/*
 * Describes when work runs and checks such a description in two stages. Parsing with
 * `scheduleInput` settles the form of each field by itself and refuses unknown keys, but leaves
 * almost every field optional. Which fields a kind can't do without is decided by
 * `scheduleProblem`, which goes through the kind, the zone, the kind's own fields and then the
 * end, and returns the first complaint as text. Undefined means the record is fine.
 */
import { z } from "zod";
import { HHMM, isDay, mins, validZone } from "./wall-clock.ts";

/**
 * These lists feed both the schema and the checks below. A new kind also needs a case in
 * `kindProblem`, or it would pass unchecked, and the messages and descriptions name the values by
 * hand.
 */
export const SCHEDULE_KINDS = ["once", "repeat", "session", "candle"] as const;
export const SESSION_IDS = ["asia", "london", "newyork"] as const;
export const CANDLE_TFS = ["H1", "H4", "D1"] as const;
/** WIB. */
export const DEFAULT_TZ = "Asia/Jakarta";
export const MIN_EVERY_MIN = 30;
/** Clock times that may be given for a day. */
export const MAX_TIMES = 12;
/** How late a missed run may still start, by the schedule's `missed`. */
export const CATCH_UP_MS = 30 * 60_000;
/**
 * The text of `missed` in the schema states this as 2 minutes and the catch-up as 30, so they must
 * change together.
 */
export const SKIP_GRACE_MS = 2 * 60_000;

const clock = z.string().regex(HHMM, "must be HH:MM");
const date = z.string().refine(isDay, "must be a day of the calendar, YYYY-MM-DD");

/** Null takes it from a schedule that has it. */
const removable = <Field extends z.ZodType>(field: Field) =>
  field
    .nullable()
    .transform((value) => value ?? undefined)
    .optional();

/** When a piece of work runs, as the window and AI callers give it. */
export const scheduleInput = z.strictObject({
  kind: z.enum(SCHEDULE_KINDS),
  tz: z
    .string()
    .max(64)
    .optional()
    .describe("IANA zone name, default Asia/Jakarta (WIB); WITA is Asia/Makassar, WIT is Asia/Jayapura"),
  date: date.optional().describe("once: the day, YYYY-MM-DD"),
  time: clock.optional().describe("once: the clock time, HH:MM"),
  days: z.array(z.int().min(0).max(6)).max(7).optional().describe("repeat: weekdays, 0 = Sunday to 6 = Saturday"),
  times: z.array(clock).max(MAX_TIMES).optional().describe("repeat: clock times of each of those days, HH:MM"),
  every_min: removable(z.int().min(MIN_EVERY_MIN).max(720)).describe(
    "repeat: again every this many minutes after the first time, up to until",
  ),
  until: clock.optional().describe("repeat: last clock time that every_min may reach, HH:MM"),
  session: z
    .enum(SESSION_IDS)
    .optional()
    .describe("session: at the opening of this session, Monday to Friday; follows that city's summer time"),
  offset_min: z
    .int()
    .min(-180)
    .max(180)
    .optional()
    .describe("session: minutes after the opening, negative for before it"),
  timeframe: z
    .enum(CANDLE_TFS)
    .optional()
    .describe("candle: at the close of every candle of this timeframe on the broker's clock, Monday to Friday"),
  end: removable(z.strictObject({ date: date.optional(), count: z.int().min(1).max(10_000).optional() })).describe(
    "stop after this date, or after this many runs",
  ),
  skip: removable(
    z.strictObject({
      open_position: z.boolean().optional(),
      busy: z.boolean().optional(),
      closed: z.boolean().optional(),
    }),
  ).describe(
    "team cases only: leave a run out while a position is open on the symbol, while the case before is still running, or while the symbol's market is closed (read from the market itself)",
  ),
  missed: z
    .enum(["catch_up", "skip"])
    .optional()
    .describe(
      "a run whose time came while the app was closed or not ready: catch_up (default) still runs it within 30 minutes, skip only within 2",
    ),
});

/** The stored record. */
export type Schedule = z.infer<typeof scheduleInput> & {
  /** What the broker's clock is ahead of UTC; read from the broker, never taken from a caller. */
  server_offset_min?: number;
};

/** What tools that take a schedule say of it. */
export const SCHEDULE_HELP =
  "schedule: { kind: once (date, time) | repeat (days, times, optional every_min + until) | session (session, offset_min) | candle (timeframe), tz?, end?, missed? }";

/** The first thing wrong with a record, for the AI or the person who made it. */
export function scheduleProblem(s: Schedule): string | undefined {
  // Comes first because the switch in `kindProblem` has no default: an unknown kind would leave it
  // with undefined, which means no problem.
  if (!SCHEDULE_KINDS.includes(s.kind)) return "schedule.kind must be once, repeat, session or candle";
  if (!validZone(s.tz)) return `unknown time zone "${s.tz}"; use an IANA name such as Asia/Jakarta`;
  return kindProblem(s) ?? endProblem(s.end);
}

/**
 * Looks only at the fields of the record's own kind; `days` left over on a once schedule, say,
 * raises no complaint.
 */
function kindProblem(s: Schedule): string | undefined {
  switch (s.kind) {
    case "once":
      // Only the form counts here. A day already past is found later, when `readSchedule` looks
      // for the first run.
      if (isDay(s.date ?? "") && HHMM.test(s.time ?? "")) return undefined;
      return "a schedule of kind once needs date (YYYY-MM-DD) and time (HH:MM)";
    case "repeat":
      return repeatProblem(s);
    case "session":
      if (!s.session || !SESSION_IDS.includes(s.session)) {
        return "a session schedule needs session: asia, london or newyork";
      }
      // No offset counts as 0. Both limits are allowed, so -180 passes and -181 doesn't.
      return Math.abs(s.offset_min ?? 0) <= 180 ? undefined : "offset_min must be between -180 and 180";
    case "candle":
      // The broker's offset isn't asked for, since `readSchedule` adds it only after this check.
      if (s.timeframe && CANDLE_TFS.includes(s.timeframe)) return undefined;
      return "a candle schedule needs timeframe: H1, H4 or D1";
  }
}

function repeatProblem({ days = [], times = [], every_min: every, until }: Schedule): string | undefined {
  // `every` is true of an empty list, so the length needs its own test.
  if (days.length === 0 || !days.every((day) => Number.isInteger(day) && day >= 0 && day <= 6)) {
    return "a repeating schedule needs days: numbers 0 (Sunday) to 6 (Saturday)";
  }
  if (times.length === 0 || !times.every((time) => HHMM.test(time))) {
    return "a repeating schedule needs times: clock times as HH:MM";
  }
  // Repeated times count too: thirteen times 09:00 is refused.
  if (times.length > MAX_TIMES) return `at most ${MAX_TIMES} clock times a day`;
  if (every === undefined) return undefined;
  // Written as a negation so that NaN is refused as well.
  if (!(every >= MIN_EVERY_MIN)) return `every_min must be at least ${MIN_EVERY_MIN}`;
  if (!until || !HHMM.test(until)) return "every_min needs until (HH:MM)";
  // Measured from the earliest time, wherever it stands in the list: 13:00 and 09:00 with until
  // 10:00 pass. An equal time is refused, and so is an until past midnight.
  return mins(until) > Math.min(...times.map(mins)) ? undefined : "until must be later than the first time of the day";
}

function endProblem(end: Schedule["end"]): string | undefined {
  if (end?.date !== undefined && !isDay(end.date)) return "end.date must be YYYY-MM-DD";
  if (end?.count !== undefined && !(Number.isInteger(end.count) && end.count >= 1)) {
    return "end.count must be a whole number from 1";
  }
  return undefined;
}
