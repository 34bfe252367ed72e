import type { ChartDrawing } from "../../shared/drawings.ts";
import type { BarTimes } from "../base/chart/view/bar-times.ts";

export const isTrendLineKind = (kind: string): boolean => kind === "trend" || kind === "ray" || kind === "extended";

/** A line's price on a bar. It is straight in bars, as the chart draws it: a weekend doesn't bend it. */
export function trendLineLevel(
  kind: string,
  points: ChartDrawing["points"],
  { indexOfTime }: Pick<BarTimes, "indexOfTime">,
  index: number,
): number | null {
  if (points.length < 2) return null;
  const [first, second] = points;
  const [from, to] = [indexOfTime(first.t), indexOfTime(second.t)];
  if (from === to) return null;
  const along = (index - from) / (to - from);
  return along < 0 && kind !== "extended" ? null : first.p + (second.p - first.p) * along;
}
