import type { ChartDrawing } from "../../shared/drawings.ts";
import { countWhile } from "../chart/view/numbers.ts";

export const isTrendLineKind = (kind: string): boolean => kind === "trend" || kind === "ray" || kind === "extended";

/** Where a time stands among the bars that opened at `times`, in bars; beyond them, by their mean spacing. */
function barPosition(times: readonly number[], time: number): number {
  const last = times.length - 1;
  const spacing = last > 0 ? (times[last] - times[0]) / last : 3600;
  if (time <= times[0]) return (time - times[0]) / spacing;
  if (time >= times[last]) return last + (time - times[last]) / spacing;
  const low = countWhile(times.length, (at) => times[at] <= time) - 1;
  return low + (time - times[low]) / (times[low + 1] - times[low]);
}

/** A line's price on a bar. It is straight in bars, as the chart draws it: a weekend doesn't bend it. */
export function trendLineLevel(
  kind: string,
  points: ChartDrawing["points"],
  times: readonly number[],
  index: number,
): number | null {
  if (points.length < 2) return null;
  const [first, second] = points;
  const [from, to] = [barPosition(times, first.t), barPosition(times, second.t)];
  if (from === to) return null;
  const along = (index - from) / (to - from);
  return along < 0 && kind !== "extended" ? null : first.p + (second.p - first.p) * along;
}
