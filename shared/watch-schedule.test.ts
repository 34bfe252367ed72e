import { expect, test } from "vitest";
import { nextRound, roundsPerWeek, scheduleProblem, type WatchSchedule } from "./watch-schedule.ts";
import { wibDayStart } from "./wib.ts";

/** The 2nd is a Monday. */
const march = (moment: string) => Date.parse(`2026-03-${moment.replace(" ", "T")}+07:00`);
const hours = (from: string, to?: string): WatchSchedule => ({
  kind: "simple",
  days: [1, 2, 3, 4, 5],
  all_day: false,
  from,
  to,
});
const allDay = (...days: number[]): WatchSchedule => ({ kind: "simple", days, all_day: true });
const fridayNight: WatchSchedule = { kind: "weekly", days: { 5: [{ from: "22:00", to: "02:00" }] } };
const mondayAtEight: WatchSchedule = { kind: "weekly", days: { 1: [{ at: "08:00" }] } };

test.each([
  [hours("13:00", "22:00"), 15, "02 13:15", "02 13:30"],
  [hours("13:00", "22:00"), 15, "06 21:45", "09 13:00"],
  [hours("13:10", "14:00"), 15, "02 13:26", "02 13:40"],
  [hours("09:00", "09:00"), 60, "07 07:30", "07 08:00"],
  [allDay(1, 2), 25, "02 23:45", "03 00:00"],
  [allDay(1), 60, "02 23:30", "09 00:00"],
  [fridayNight, 30, "07 00:10", "07 00:30"],
  [fridayNight, 30, "07 01:30", "13 22:00"],
  [mondayAtEight, 5, "02 08:00", "09 08:00"],
])("the next round (%#)", (schedule, every, after, next) => {
  expect(nextRound(schedule, every, march(after))).toBe(march(next));
});

test("rounds a week, schedules without a time, and the day's start", () => {
  const week = [hours("13:00", "22:00"), allDay(0, 1, 2, 3, 4, 5, 6), mondayAtEight];
  expect(week.map((schedule) => roundsPerWeek(schedule, 15))).toEqual([180, 672, 1]);
  expect(
    [hours("13:00"), { kind: "weekly", days: { 1: [] } } satisfies WatchSchedule, fridayNight].map(scheduleProblem),
  ).toEqual(["a schedule that is not all day needs from and to", "the weekly schedule has no time on any day", null]);
  expect([march("03 00:00") - 1, march("03 00:00")].map(wibDayStart)).toEqual([march("02 00:00"), march("03 00:00")]);
});
