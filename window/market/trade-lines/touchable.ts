import { labelWidth } from "../../base/chart/lines/label-width.ts";
import { inPlot } from "../../base/chart/lines/price-lines.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import type { Crowd } from "./crowds.ts";
import type { ArrangedLines, LineGroup } from "./group-lines.ts";
import { type LineRow, lineRows, type RowCrowd, type RowPlot, rowCrowds } from "./rows.ts";
import type { HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

interface Where extends Pick<RowPlot, "plotW" | "labels"> {
  scale: PriceScale;
  state: HandState;
  movable: boolean;
  closable: boolean;
}

/** What can be touched of the lines that are painted on a scale. */
export interface TouchableParts {
  rows: LineRow[];
  crowds: RowCrowd[];
  groups: LineGroup[];
  groupLines: TradeLine[];
}

export function touchableParts(
  lines: readonly TradeLine[],
  { draw, groups }: ArrangedLines,
  crowds: readonly Crowd[],
  { scale, plotW, labels, state, movable, closable }: Where,
): TouchableParts {
  const plot: RowPlot = {
    ...{ plotW, labels, labelWidth },
    y: scale.y,
    holds: (y) => inPlot(scale, y),
    canClose: closable,
  };
  const seen = ({ price }: { price: number }) => plot.holds(scale.y(price));
  const rows = movable ? lineRows(lines, draw, plot, state.drag?.id) : [];
  return {
    rows,
    crowds: rowCrowds(crowds, rows, plot),
    groups: groups.filter(seen),
    groupLines: draw.filter((line) => line.kind === "group" && seen(line)),
  };
}
