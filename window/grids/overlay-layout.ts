import { t } from "../../shared/i18n/t.ts";
import type { ChartGeometry } from "../base/chart/geometry.ts";
import type { Area } from "../base/chart/layer.ts";
import { textWidth } from "../base/chart/lines/label-width.ts";
import { gridMembers, gridTitle, type RunningGrid } from "./running-grid.ts";

type Plot = Pick<ChartGeometry, "top" | "plotH">;

const SLACK = 2;
const LABEL_ROOM = 22;
const MARK_LINE = 14;
/** From the first order's line up to the text: the badge of entries that lie together has room between them. */
const MARK_ABOVE = 12;
/** The chart's legend has the top left. */
const LEGEND_ROOM = 28;

export const isInPlot = (y: number, { top, plotH }: Plot): boolean => y >= top - SLACK && y <= top + plotH + SLACK;

/** From the highest to the lowest of these, cut to the plot; none when it lies outside. */
export function spanInPlot(ys: readonly number[], plot: Plot) {
  const top = Math.max(plot.top, Math.min(...ys));
  const bottom = Math.min(plot.top + plot.plotH, Math.max(...ys));
  return top <= bottom ? { top, bottom } : undefined;
}

/** Which orders get a label: as many as have room, and always the last. */
export function labelledLegs(ys: readonly number[]): boolean[] {
  const last = ys.length - 1;
  const every = last > 0 ? Math.ceil(LABEL_ROOM / Math.max(1, Math.abs(ys[1] - ys[0]))) : 1;
  return ys.map((_, i) => i === last || (i % every === 0 && (i === 0 || last - i >= every)));
}

/** Each grid has its own column at the left edge, whether it is in sight or not. No label lies on another. */
export function runningGridMarks(grids: readonly RunningGrid[], geo: Plot & Pick<ChartGeometry, "y">) {
  const taken: number[] = [];
  return grids.flatMap((grid, i) => {
    const span = spanInPlot(
      gridMembers(grid).map(({ price_open }) => geo.y(price_open)),
      geo,
    );
    if (!span) return [];
    const free = geo.top + LEGEND_ROOM;
    let labelY = span.top - MARK_ABOVE >= free ? span.top - MARK_ABOVE : Math.max(free, span.top + 14);
    while (taken.some((y) => Math.abs(y - labelY) < MARK_LINE)) labelY += MARK_LINE;
    taken.push(labelY);
    return [{ grid, x: 6 + 10 * i, ...span, labelY }];
  });
}

export const runningGridText = (grid: RunningGrid): string =>
  `${gridTitle(grid)}: ${t("{filled} terbuka, {waiting} menunggu", { filled: grid.filled, waiting: grid.waiting })}`;

/** Where the texts of the running grids stand. */
export const runningGridTexts = (grids: readonly RunningGrid[], geo: Plot & Pick<ChartGeometry, "y">): Area[] =>
  runningGridMarks(grids, geo).map(({ grid, x, labelY }) => ({
    ...{ x: x + 8, y: labelY - 10, height: MARK_LINE },
    width: textWidth(runningGridText(grid)),
  }));
