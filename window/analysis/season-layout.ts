/*
 * Turns yearly paths of day and percent into coordinates, SVG path strings, labels and grid lines,
 * and formats the percents and days shown with them. seasonLayout takes one vertical scale from
 * all the lines and the average together, so paths, labels and grid agree. Across, xOfDay places a
 * day between the box's edges and dayAt turns a position back into a day.
 */
import type { SeasonPoint } from "../../core/analysis/seasonality.ts";
import { multiplesOf } from "../base/chart/scales/ticks.ts";
import { formatSigned, monthShort } from "../base/format.ts";

/** In the drawing's own units. */
export const SEASON_BOX = { width: 880, height: 300, left: 48, right: 768, top: 14, bottom: 274 };
const { left, right, top, bottom } = SEASON_BOX;
const LABEL_GAP = 18;

/** In a common year. */
export const MONTH_START_DAYS = [0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334];

/** A value that rounds to zero gets no sign. */
export const signedPercentText = (value: number, decimals = 1): string =>
  formatSigned(Number(value.toFixed(decimals)), decimals);

export const percentText = (value: number | undefined): string =>
  value === undefined ? "–" : `${signedPercentText(value)}%`;

export function seasonDayLabel(day: number): string {
  // Days count from zero, and 365 is read as 364, the last day of a common year. Day 59 finds the
  // start at index 2, and 59 - 59 + 1 makes it the first of that month.
  const inYear = Math.min(day, 364);
  const month = MONTH_START_DAYS.findLastIndex((start) => start <= inYear);
  return `${inYear - MONTH_START_DAYS[month] + 1} ${monthShort(month)}`;
}

/** None for a day that the path hasn't reached. */
export function pathValueAt(points: readonly SeasonPoint[], day: number): number | undefined {
  const last = points.at(-1);
  // A gap in the path takes the value of the latest point before it, and the last value holds for
  // one day more.
  return last && day <= last.day + 1 ? points.findLast((point) => point.day <= day)?.pct : undefined;
}

export const xOfDay = (day: number): number => left + ((right - left) * Math.min(day, 365)) / 365;

export const dayAt = (x: number): number | undefined =>
  x < left || x > right ? undefined : Math.round(((x - left) / (right - left)) * 365);

/** The least round step that cuts the range into at most six. */
function gridStep(range: number): number {
  // The floor of 1 keeps the logarithm finite for a flat range. A range of 17 gives about 2.83 and
  // a power of 1, so the step is 5.
  const rough = Math.max(1, range) / 6;
  const power = 10 ** Math.floor(Math.log10(rough));
  return power * ([1, 2, 5].find((digit) => digit * power >= rough) ?? 10);
}

export interface SeasonLine {
  year: number;
  points: readonly SeasonPoint[];
}

export function seasonLayout(lines: readonly SeasonLine[], average: readonly SeasonPoint[]) {
  const values = [...lines.flatMap(({ points }) => points), ...average].map(({ pct }) => pct);
  const [least, most] = [Math.min(0, ...values), Math.max(0, ...values)];
  const step = gridStep(most - least);
  // At least one step above zero, so that hi stays above lo and yOf has a height to divide by even
  // when all values are zero.
  const hi = Math.max(1, Math.ceil(most / step)) * step;
  const lo = least < 0 ? least - 0.04 * (hi - least) : 0;
  const yOf = (pct: number) => top + (bottom - top) * (1 - (pct - lo) / (hi - lo));
  const pathOf = (points: readonly SeasonPoint[]) =>
    points.map(({ day, pct }, i) => `${i ? "L" : "M"}${xOfDay(day).toFixed(1)} ${yOf(pct).toFixed(1)}`).join("");

  const years = lines.map(({ year, points }, colour) => {
    const { day, pct } = points[points.length - 1];
    return { year, colour, points, pct, path: pathOf(points), x: xOfDay(day), y: yOf(pct) };
  });
  let above = Number.NEGATIVE_INFINITY;
  const labels = years
    .toSorted((a, b) => b.pct - a.pct)
    .map(({ year, colour, pct, y }, i) => {
      // Labels that crowd at the bottom leave room for those below them.
      const lowest = SEASON_BOX.height - 4 - LABEL_GAP * (years.length - 1 - i);
      // With four labels the first may sink to 300 - 4 - 54 = 242 and the last to 296. The limit
      // grows by the same 18 as the gap, so it never pushes two labels closer together.
      above = Math.min(lowest, Math.max(y + 4, above + LABEL_GAP));
      return { year, colour, pct, y: above };
    });
  const grid = multiplesOf(step, lo, hi).map((pct) => ({
    pct,
    y: yOf(pct),
    label: pct === 0 ? "0%" : `${signedPercentText(pct, step < 1 ? 1 : 0)}%`,
  }));
  return { years, labels, grid, averagePath: pathOf(average), yOf };
}
