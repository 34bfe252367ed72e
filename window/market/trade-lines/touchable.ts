import { labelWidth } from "../../base/chart/lines/label-width.ts";
import { inPlot } from "../../base/chart/lines/price-lines.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import type { Crowd } from "./crowds.ts";
import { type ArrangedLines, isEntry, type LineGroup } from "./group-lines.ts";
import { LABEL_ABOVE, LABEL_BELOW, LABEL_ROOM } from "./place-labels.ts";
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
  /** The label's middle. */
  y: number;
}

/** Of two groups or entries at one height, the second has its label under the line. */
export function groupLabels(lines: readonly TradeLine[], y: (price: number) => number): GroupLabel[] {
  const named = lines.filter(isEntry).map(({ price }) => y(price));
  return lines
    .filter(({ kind }) => kind === "group")
    .map((line) => {
      const at = y(line.price);
      const taken = named.some((other) => Math.abs(other - at) < LABEL_ROOM);
      named.push(at);
      return { line, y: at + (taken ? LABEL_BELOW : LABEL_ABOVE) };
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
    groupLabels: groupLabels(draw.filter(seen), scale.y),
  };
}
