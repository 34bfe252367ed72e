/** Days, weeks and months of the broker's calendar: its clock is read as if it were UTC. */

export const DAY = 86_400;

export const PERIODS = ["daily", "weekly", "monthly"] as const;
export type Period = (typeof PERIODS)[number];

export const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];

/** Such as 2026-03-09. */
export const dayKey = (time: number): string => new Date(time * 1000).toISOString().slice(0, 10);

export const startOfDay = (day: string): number => Date.parse(day) / 1000;

/** When the last so many days began, today being one of them; 0 for all days. */
export const startOfLast = (days: number, now: number): number =>
  days === 0 ? 0 : (Math.floor(now / DAY) + 1 - days) * DAY;

export const daysBetween = (from: string, to: string): number => (startOfDay(to) - startOfDay(from)) / DAY;

/** 0 for Sunday. */
export const weekdayOf = (time: number): number => new Date(time * 1000).getUTCDay();

/** A week runs from Monday to Sunday and is named by its Monday. */
export function bucketKey(day: string, period: Period): string {
  if (period === "daily") return day;
  if (period === "monthly") return day.slice(0, 7);
  const time = startOfDay(day);
  return dayKey(time - ((weekdayOf(time) + 6) % 7) * DAY);
}
