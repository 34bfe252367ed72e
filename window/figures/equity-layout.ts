/*
 * Turns a curve of equity and balance into what a chart needs to draw it: SVG paths, grid lines
 * and dates, with the x and y functions that place them. Both series share one scale, so their
 * lines can be compared. The gutter is taken off the width first, because x spreads the points
 * over what remains. The first and last points are read unchecked, so a caller must keep an empty
 * curve out.
 */
import { multiplesOf, niceStep } from "../base/chart/scales/ticks.ts";
import { formatAmount, formatTime } from "../base/format.ts";
import { axisMoneyLabel, periodText } from "./texts.ts";

export const EQUITY_CHART_HEIGHT = 240;
export const PLOT_TOP = 12;
export const PLOT_BOTTOM = EQUITY_CHART_HEIGHT - 24;
/** Right of the plot: for the scale, and for the latest equity however many digits it has. */
const GUTTER = 76;
/**
 * A text of 17 characters needs 12 + 119 = 131; up to 9 characters fit the usual 76.
 */
const gutterFor = (equity: number) => Math.max(GUTTER, 12 + 7 * formatAmount(equity).length);

interface Point {
  time: string;
  equity: number;
  balance: number;
}

/** Where everything of a curve with at least one point stands. */
export function equityLayout(curve: readonly Point[], width: number) {
  const values = curve.flatMap(({ equity, balance }) => [equity, balance]);
  const [least, most] = [Math.min(...values), Math.max(...values)];
  // A flat curve has no range to take 8% of, so it gets 2% of its amount, or 1 at zero. That keeps
  // hi above lo, and y can divide by their difference.
  const pad = (most - least) * 0.08 || Math.abs(most) * 0.02 || 1;
  const [lo, hi] = [least - pad, most + pad];
  const step = niceStep(hi - lo, 4);

  const last = curve.length - 1;
  const plotWidth = width - gutterFor(curve[last].equity);
  const x = (index: number) => (last === 0 ? plotWidth / 2 : (index / last) * plotWidth);
  const y = (value: number) => PLOT_TOP + ((hi - value) / (hi - lo)) * (PLOT_BOTTOM - PLOT_TOP);
  const line = (of: "equity" | "balance") =>
    curve.map((point, i) => `${i === 0 ? "M" : "L"}${x(i).toFixed(1)} ${y(point[of]).toFixed(1)}`).join("");
  const equity = line("equity");

  const oneYear = curve[0].time.slice(0, 4) === curve[last].time.slice(0, 4);
  const dayOf = (i: number) => curve[i].time.slice(0, 10);
  // A young account's few days are named once each.
  const dated = [0, 1, 2, 3]
    .map((third) => Math.round((third * last) / 3))
    .filter((i, n, all) => n === 0 || dayOf(i) !== dayOf(all[n - 1]));
  return {
    plotWidth,
    x,
    y,
    equity,
    balance: line("balance"),
    area: `${equity}V${PLOT_BOTTOM}H${x(0).toFixed(1)}Z`,
    grid: multiplesOf(step, lo, hi).map((value) => ({ y: y(value), label: axisMoneyLabel(value, step) })),
    dates: dated.map((i) => ({
      x: x(i),
      label: oneYear ? formatTime(curve[i].time, "day") : periodText(dayOf(i)),
      anchor: i === 0 ? ("start" as const) : i === last ? ("end" as const) : ("middle" as const),
    })),
  };
}
