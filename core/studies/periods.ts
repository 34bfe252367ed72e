/** Days, weeks and months of the broker's calendar, read from a candle's time text. */

const code = (time: string, at: number): number => time.charCodeAt(at) - 48;

/**
 * A number that is the same for all bars of one period and for no others: "week" (from Monday on), "month", and a day
 * for any other text.
 */
export function periodOf(time: string, period: unknown): number {
  const year = code(time, 0) * 1000 + code(time, 1) * 100 + code(time, 2) * 10 + code(time, 3);
  const month = code(time, 5) * 10 + code(time, 6);
  if (period === "month") return year * 12 + month;
  const day = code(time, 8) * 10 + code(time, 9);
  // 1 January 1970 was a Thursday.
  if (period === "week") return Math.floor((Date.UTC(year, month - 1, day) / 86_400_000 + 3) / 7);
  return (year * 12 + month) * 31 + day;
}

/** The most days that one such period has. */
export const daysOf = (period: unknown): number => (period === "month" ? 31 : period === "week" ? 7 : 1);
