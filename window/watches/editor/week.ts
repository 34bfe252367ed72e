/*
 * Pure edits of a weekly schedule: each returns a new week and leaves the given one unchanged, and
 * a missing day counts as one without slots.
 */
import type { WatchSlot } from "../../../shared/watch-schedule.ts";

/** By the day's number; 0 is Sunday. */
export type Week = Record<string, WatchSlot[]>;

export const MAX_SLOTS = 12;

const startOf = (slot: WatchSlot) => ("at" in slot ? slot.at : slot.from);

export const slotsOf = (week: Week, day: number): WatchSlot[] => week[day] ?? [];

export function withSlot(week: Week, day: number, slot: WatchSlot): Week {
  // Comparing as text gives time order as long as hours have two digits: 08:00 comes before 13:30.
  const slots = [...slotsOf(week, day), slot].sort((a, b) => startOf(a).localeCompare(startOf(b)));
  // In a full day the latest start is dropped, which may be an older slot instead of the new one.
  return { ...week, [day]: slots.slice(0, MAX_SLOTS) };
}

export const withoutSlot = (week: Week, day: number, index: number): Week => ({
  ...week,
  [day]: slotsOf(week, day).toSpliced(index, 1),
});

export const withCopiedDay = (week: Week, from: number, to: number): Week => ({ ...week, [to]: slotsOf(week, from) });

export const filledDays = (week: Week): Week =>
  Object.fromEntries(Object.entries(week).filter(([, slots]) => slots.length > 0));
