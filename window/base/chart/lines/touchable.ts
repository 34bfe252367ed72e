/*
 * Works out which rows, crowds, alerts and groups can be touched at a given scale and hand state.
 * The layer draws its shapes from the result and the open list finds its content in it, so both go
 * by the same rules.
 */
import type { PriceScale } from "../scales/price-scale.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { labelWidth } from "./label-width.ts";
import type { HandState } from "./line-hand.ts";
import type { LineActions } from "./line-props.ts";
import { crowdsOf, lineRows, type RowPlot } from "./rows.ts";
import type { ChartLines } from "./use-chart-lines.ts";

/**
 * Both edges count as inside.
 */
export const inPlot = ({ plotH }: PriceScale, y: number): boolean => y >= PLOT_TOP && y <= PLOT_TOP + plotH;

interface Where extends LineActions {
  scale: PriceScale;
  plotW: number;
  labelLeft?: boolean;
}

/** What can be touched of the lines that are painted on this scale. */
export function touchableParts({ lines, mode, arranged }: ChartLines, state: HandState, where: Where) {
  const { scale, plotW, labelLeft, onLineMove, onLineClose } = where;
  const { draw, groups } = arranged(scale, state);
  const plot: RowPlot = {
    plotW,
    y: scale.y,
    holds: (y) => inPlot(scale, y),
    labels: mode === "compact" ? "compact" : labelLeft ? "left" : "right",
    labelWidth,
    canClose: onLineClose !== undefined,
  };
  // The dragged line counts as seen wherever its own price lies: if its shape went in mid-drag,
  // the drag would be lost.
  const seen = ({ id, price }: { id: string; price: number }) => id === state.drag?.id || plot.holds(scale.y(price));
  // Without `onLineMove` there are no rows, hence no crowds, and no alerts either; groups can
  // still be opened.
  const rows = onLineMove ? lineRows(lines, draw, plot, state.drag?.id) : [];
  return {
    rows,
    crowds: crowdsOf(rows, plot),
    alerts: onLineMove ? lines.filter((line) => line.kind === "alert" && !line.team && seen(line)) : [],
    groups: groups.filter(seen),
    groupLines: draw.filter((line) => line.kind === "group" && seen(line)),
  };
}
