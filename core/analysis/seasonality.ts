import { sum } from "./sum.ts";

const DAY = 86_400_000;

/** A daily candle; its time is ISO text. */
interface DayBar {
  time: string;
  open: number;
  close: number;
}

/** The change since the year began, in percent; 1 January is day 0. */
export interface SeasonPoint {
  day: number;
  pct: number;
}

interface SeasonYear {
  year: number;
  /** It is over, and the history covers it from its first days to December. */
  full: boolean;
  points: SeasonPoint[];
  /** Each month's change in percent, January first; null for a month without bars. */
  months: (number | null)[];
  total: number;
}

export interface SeasonalityResult {
  /** The averaged years and the running one, newest first. */
  years: SeasonYear[];
  average: (number | null)[];
  /** In how many of the averaged years each month rose. */
  rose: number[];
  fullYears: number;
  /** Empty with fewer than two full years. */
  averagePath: SeasonPoint[];
}

interface Day extends Omit<DayBar, "time"> {
  month: number;
  dayOfYear: number;
}

const change = (from: number, to: number) => (to / from - 1) * 100;
const mean = (values: readonly number[]) => sum(values, (value) => value) / values.length;

function daysByYear(bars: readonly DayBar[]): Map<number, Day[]> {
  const years = new Map<number, Day[]>();
  for (const { time, open, close } of bars) {
    const date = new Date(time);
    const year = date.getUTCFullYear();
    if (Number.isNaN(year) || !(close > 0)) continue;
    const days = years.get(year) ?? [];
    years.set(year, days);
    const dayOfYear = Math.floor((date.getTime() - Date.UTC(year, 0, 1)) / DAY);
    days.push({ open, close, month: date.getUTCMonth(), dayOfYear });
  }
  return years;
}

/** How a year went from the price `base` on. A month is measured from the last close before it, however long ago. */
function courseOf(days: readonly Day[], base: number): Pick<SeasonYear, "points" | "months" | "total"> {
  const points = [{ day: 0, pct: 0 }];
  const months = new Array<number | null>(12).fill(null);
  let monthBase = base;
  days.forEach(({ month, dayOfYear, close }, i) => {
    if (i > 0 && month !== days[i - 1].month) monthBase = days[i - 1].close;
    months[month] = change(monthBase, close);
    // The path already has its point for day 0.
    if (dayOfYear > 0 || i === 0) points.push({ day: Math.max(dayOfYear, 0.5), pct: change(base, close) });
  });
  return { points, months, total: change(base, days[days.length - 1].close) };
}

/** Every third day, as far as all the years reach. */
function averagePathOf(years: readonly SeasonYear[]): SeasonPoint[] {
  if (years.length < 2) return [];
  const lastDay = Math.min(...years.map(({ points }) => points[points.length - 1].day));
  return Array.from({ length: Math.floor(lastDay / 3) + 1 }, (_, step) => {
    const day = 3 * step;
    return { day, pct: mean(years.map(({ points }) => points.findLast((point) => point.day <= day)?.pct ?? 0)) };
  });
}

/** How each calendar month went over the last `maxYears` full years before `now` (ms), from daily bars, oldest first. */
export function seasonality(bars: readonly DayBar[], now: number, maxYears: number): SeasonalityResult {
  const thisYear = new Date(now).getUTCFullYear();
  const byYear = daysByYear(bars);
  const all = [...byYear]
    .sort(([a], [b]) => b - a)
    .flatMap(([year, days]): SeasonYear[] => {
      const before = byYear.get(year - 1)?.at(-1);
      const base = before?.close ?? days[0].open;
      if (!(base > 0)) return [];
      const fromItsStart = before !== undefined || days[0].dayOfYear < 10;
      const full = year < thisYear && fromItsStart && days[days.length - 1].month === 11;
      return [{ year, full, ...courseOf(days, base) }];
    });
  const averaged = all.filter(({ full }) => full).slice(0, maxYears);
  const byMonth = Array.from({ length: 12 }, (_, month) => averaged.flatMap(({ months }) => months[month] ?? []));
  return {
    years: [...all.filter(({ year }) => year === thisYear), ...averaged],
    average: byMonth.map((changes) => (changes.length > 0 ? mean(changes) : null)),
    rose: byMonth.map((changes) => changes.filter((pct) => pct > 0).length),
    fullYears: averaged.length,
    averagePath: averagePathOf(averaged),
  };
}
