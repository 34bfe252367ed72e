import { labelWidth } from "../../base/chart/lines/label-width.ts";
import { inPlot } from "../../base/chart/lines/price-lines.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import type { Crowd } from "./crowds.ts";
import type { ArrangedLines, LineGroup } from "./group-lines.ts";
import { LABEL_ABOVE, type PlacedLabel } from "./place-labels.ts";
import { type LineRow, lineRows, type RowCrowd, type RowPlot, rowCrowds } from "./rows.ts";
import type { HandState } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

interface Where extends Pick<RowPlot, "plotW" | "labels"> {
  scale: PriceScale;
  state: HandState;
  movable: boolean;
  closable: boolean;
}

/** A group is opened at its label. */
export interface GroupLabel {
  line: TradeLine;
  /** The label's right end and width; none where it has no label. */
  x?: number;
  width?: number;
  /** The label's middle. */
  y: number;
}

/** Where the groups among the painted lines are opened. An average's label may stand for that of one. */
export function groupLabels(
  painted: readonly TradeLine[],
  placed: readonly PlacedLabel[],
  y: (price: number) => number,
): GroupLabel[] {
  const averages = new Map(placed.flatMap((label) => (label.line.kind === "avg" ? [[label.line.type, label]] : [])));
  return painted
    .filter(({ kind }) => kind === "group")
    .map((line) => {
      const label = placed.find((one) => one.line.id === line.id) ?? averages.get(line.type);
      // It opens one group; another beside it is opened at its line.
      if (label?.line.kind === "avg") averages.delete(line.type);
      return { line, x: label?.x, width: label?.width, y: label?.y ?? y(line.price) + LABEL_ABOVE };
    });
}

/** What can be touched of the lines that are painted on a scale. */
export interface TouchableParts {
  rows: LineRow[];
  crowds: RowCrowd[];
  groups: LineGroup[];
  groupLabels: GroupLabel[];
}

export function touchableParts(
  lines: readonly TradeLine[],
  { draw, groups }: ArrangedLines,
  placed: readonly PlacedLabel[],
  crowds: readonly Crowd[],
  { scale, plotW, labels, state, movable, closable }: Where,
): TouchableParts {
  const plot: RowPlot = {
    ...{ plotW, labels, labelWidth, placed },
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
    groupLabels: groupLabels(
      draw.filter((line) => seen(line) && !crowds.some((crowd) => crowd.lines.includes(line))),
      placed,
      scale.y,
    ),
  };
}
