/*
 * Describes when a watch runs and works out its rounds from that. The zod schemas fix the shape,
 * and scheduleProblem catches what they let through: a schedule whose times are missing. nextRound
 * and roundsPerWeek both turn a weekday into slots with slotsOn and those into millisecond offsets
 * with span, so a single time, a range and a whole day follow one rule.
 */
import { z } from "zod";
import { WIB_MS, wibDayStart } from "./wib.ts";

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;
const WEEKDAYS = ["0", "1", "2", "3", "4", "5", "6"] as const;

const time = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, "a time is HH:MM, e.g. 08:30");
export const watchSlot = z.union([z.strictObject({ at: time }), z.strictObject({ from: time, to: time })]);
export type WatchSlot = z.infer<typeof watchSlot>;

/** In WIB; weekday 0 is Sunday. A range that doesn't end after its start runs into the next day. */
export const watchSchedule = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("simple"),
    days: z.array(z.int().min(0).max(6)).min(1).max(7),
    all_day: z.boolean(),
    from: time.optional(),
    to: time.optional(),
  }),
  z.strictObject({ kind: z.literal("weekly"), days: z.partialRecord(z.enum(WEEKDAYS), z.array(watchSlot).max(12)) }),
]);
export type WatchSchedule = z.infer<typeof watchSchedule>;

export function scheduleProblem(schedule: WatchSchedule): string | null {
  if (schedule.kind === "simple") {
    return schedule.all_day || (schedule.from && schedule.to)
      ? null
      : "a schedule that is not all day needs from and to";
  }
  return WEEKDAYS.some((day) => schedule.days[day]?.length) ? null : "the weekly schedule has no time on any day";
}

function slotsOn(schedule: WatchSchedule, weekday: number): WatchSlot[] {
  if (schedule.kind === "weekly") return schedule.days[WEEKDAYS[weekday]] ?? [];
  const { days, all_day, from, to } = schedule;
  if (!days.includes(weekday)) return [];
  // Equal ends make span add a day, so this covers 24 hours.
  if (all_day) return [{ from: "00:00", to: "00:00" }];
  return from && to ? [{ from, to }] : [];
}

const sinceMidnight = (text: string) => (Number(text.slice(0, 2)) * 60 + Number(text.slice(3))) * MINUTE_MS;

/** From the day's start; the end is not part of it. */
function span(slot: WatchSlot): { start: number; end: number } {
  // One millisecond has room for the round at the start and for no second one, whatever the step.
  if ("at" in slot) return { start: sinceMidnight(slot.at), end: sinceMidnight(slot.at) + 1 };
  const [start, end] = [sinceMidnight(slot.from), sinceMidnight(slot.to)];
  return { start, end: end > start ? end : end + DAY_MS };
}

/**
 * Anything below 1 counts as one minute; a step of 0 would make the divisions below fail.
 */
const stepOf = (everyMin: number) => Math.max(1, everyMin) * MINUTE_MS;

/** The first round strictly after a moment. Each range counts its steps from its own start. */
export function nextRound(schedule: WatchSchedule, everyMin: number, after: number): number | null {
  const step = stepOf(everyMin);
  let next = Infinity;
  // Yesterday's range may reach into today.
  for (let day = wibDayStart(after) - DAY_MS, left = 10; left > 0 && day < next; day += DAY_MS, left--) {
    // A day begins at 17:00 UTC of the date before, so the shift is needed to read the weekday in
    // WIB.
    for (const { start, end } of slotsOn(schedule, new Date(day + WIB_MS).getUTCDay()).map(span)) {
      // From 08:30 every 15 minutes, with `after` at 09:00: floor(30 / 15) + 1 = 3 steps, so 09:15
      // and not 09:00 again. Well before the start the count is negative, and max brings it back
      // to the start.
      const steps = Math.max(0, Math.floor((after - day - start) / step) + 1);
      if (start + steps * step < end) next = Math.min(next, day + start + steps * step);
    }
  }
  return next === Infinity ? null : next;
}

/** Slots that overlap count twice. */
export function roundsPerWeek(schedule: WatchSchedule, everyMin: number): number {
  // The end is left out: 08:30 to 09:30 is 4 rounds at 15 minutes, and 3 at 25.
  return WEEKDAYS.flatMap((_, weekday) => slotsOn(schedule, weekday).map(span)).reduce(
    (rounds, { start, end }) => rounds + Math.ceil((end - start) / stepOf(everyMin)),
    0,
  );
}
