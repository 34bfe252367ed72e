import { PLOT_TOP } from "../../base/chart/view/layout.ts";
import { countWhile, within } from "../../base/chart/view/numbers.ts";
import type { Plot } from "../../base/chart/view/plot.ts";
import { type ExecGroup, type ExecMark, groupExecsByCandle } from "./exec-marks.ts";

const GAP_PX = 5;
const EDGE_PX = 12;

/** A triangle that points at its candle. */
export interface ExecShape {
  group: ExecGroup;
  x: number;
  tip: number;
  base: number;
  halfWidth: number;
}

/** The triangles of the visible bars; executions out of view are never looked at. */
export function execShapes(execs: readonly ExecMark[], { bars, win, shown, scale, layout }: Plot): ExecShape[] {
  if (win.last < win.first) return [];
  const before = (bar: number) => {
    const seconds = bar < bars.n ? bars.timeOfIndex(bar) : Infinity;
    return countWhile(execs.length, (k) => execs[k].t < seconds);
  };
  const halfWidth = within(win.slot * 0.4, 2, 5);
  return groupExecsByCandle(execs.slice(before(win.first), before(win.last + 1)), bars.barOf).map((group) => {
    const buy = group.side === "BUY";
    const away = buy === scale.invert ? -1 : 1;
    const end = scale.y(buy ? shown[group.index].low : shown[group.index].high);
    const tip = within(end + away * GAP_PX, PLOT_TOP + EDGE_PX, layout.plotBottom - EDGE_PX);
    // On the wick's own column of pixels.
    return { group, x: Math.round(win.x(group.index)) + 0.5, tip, base: tip + away * 1.6 * halfWidth, halfWidth };
  });
}
