import { multiplesOf, niceStep } from "../scales/ticks.ts";
import type { StudyView } from "../study-view.ts";
import type { PaneBox } from "../view/layout.ts";

/** Room for the legend row above the values, and a little air below. */
const HEAD = 22;
const FOOT = 4;
const TICK_EVERY_PX = 44;
const PADDING = 0.08;

export interface PaneScale extends PaneBox {
  study: StudyView;
  lo: number;
  hi: number;
  ticks: number[];
  y: (value: number) => number;
  valueOfY: (y: number) => number;
}

function rangeOf({ range, plots, levels }: StudyView, first: number, last: number): readonly [number, number] {
  if (range) return range;
  let [lo, hi] = [Math.min(...levels), Math.max(...levels)];
  for (const { show, kind, values } of plots) {
    if (!show) continue;
    if (kind === "hist") [lo, hi] = [Math.min(lo, 0), Math.max(hi, 0)];
    for (let i = first; i <= last; i++) {
      const value = values[i];
      if (value === null || !Number.isFinite(value)) continue;
      if (value < lo) lo = value;
      if (value > hi) hi = value;
    }
  }
  if (lo > hi) [lo, hi] = [0, 1];
  // A scale that starts at zero keeps its zero at the bottom.
  if (lo === hi) [lo, hi] = [lo === 0 ? 0 : lo - 1, hi + 1];
  const room = (hi - lo) * PADDING;
  return [lo === 0 ? 0 : lo - room, hi + room];
}

/** The scale of a study's pane for the bars from `first` to `last`. */
export function paneScale(box: PaneBox, study: StudyView, first: number, last: number): PaneScale {
  const [lo, hi] = box.folded ? [0, 1] : rangeOf(study, first, last);
  const top = box.top + HEAD;
  const height = box.height - HEAD - FOOT;
  const parts = Math.max(2, Math.round(box.height / TICK_EVERY_PX));
  return {
    ...box,
    study,
    lo,
    hi,
    ticks: multiplesOf(niceStep(hi - lo, parts), lo, hi),
    y: (value) => top + ((hi - value) / (hi - lo)) * height,
    valueOfY: (y) => hi - ((y - top) / height) * (hi - lo),
  };
}
