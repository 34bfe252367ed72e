import type { ChartDrawing } from "../../shared/drawings.ts";
import type { BarTimes } from "../base/chart/view/bar-times.ts";

export const isTrendLineKind = (kind: string): boolean => kind === "trend" || kind === "ray" || kind === "extended";

/**
 * Whether it has a price on the bars to come. An upright line has none, nor has a ray that was drawn to the left; a trend
 * line counts from its earlier point on, whichever was placed first.
 */
export function leadsOn({ kind, points: [first, second] }: Pick<ChartDrawing, "kind" | "points">): boolean {
  return kind === "ray" ? first.t < second.t : first.t !== second.t;
}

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
  const before = kind === "trend" ? index < Math.min(from, to) : kind === "ray" && along < 0;
  return before ? null : first.p + (second.p - first.p) * along;
}
