/*
 * Flattens a plot into the record that the chart is painted from: sizes, mappings between bars,
 * prices and pixels, ticks, and the items to draw. Studies part ways on `pane`: those without one
 * are drawn in the price plot, the others in the panes that the plot has already scaled.
 */
import { baselineY } from "../marks/baseline.ts";
import type { ChartFrame } from "../paint/frame.ts";
import type { PlotItem } from "../paint/plot-item.ts";
import { studyPlotItems } from "../paint/study-items.ts";
import { priceMarks } from "../scales/price-marks.ts";
import { sessionBreaks, timeTicks } from "../scales/time-axis.ts";
import { AXIS_W, PLOT_TOP } from "./layout.ts";
import { labelDigitsOf, type Plot } from "./plot.ts";

/** All of a frame that stays as it is while only the crosshair, the countdown or a layer's painting moves. */
type StillFrame = Omit<ChartFrame, "ratio" | "tags" | "cross" | "bidNote">;

/**
 * A folded pane keeps its box and scale but gets no series, and a hidden study gives no levels.
 * `lockTime` is tested by its type, so that a time of 0 still counts.
 */
export function stillFrame(plot: Plot): StillFrame {
  const { props, layout, win, scale, geo } = plot;
  const { kind = "candles", studies = [], lockTime } = props;
  const { first, last } = win;
  // The baseline is found as a height in the plot and turned back into a price, so it depends on
  // the current scale.
  const base = kind === "baseline" ? scale.priceOfY(baselineY(props.baseline, layout.plotH)) : undefined;
  // `first` and `last` are indexes into the whole list, which is passed uncut.
  const prices: PlotItem = { type: "candles", candles: plot.shown, first, last, kind, base, box: props.box };

  return {
    width: layout.width,
    height: layout.height,
    axisW: AXIS_W,
    plotW: layout.plotW,
    top: PLOT_TOP,
    plotH: layout.plotH,
    bottom: layout.bottom,
    digits: labelDigitsOf(props),
    slot: win.slot,
    x: win.x,
    y: scale.y,
    lo: scale.lo,
    hi: scale.hi,
    ticks: scale.ticks,
    tickLabel: scale.percentLabel,
    series: [prices, ...studies.flatMap((study) => (study.pane ? [] : studyPlotItems(study, first, last)))],
    panes: plot.panes.map(({ top, height, lo, hi, ticks, y, study, folded }) => ({
      ...{ top, height, lo, hi, ticks, y },
      digits: study.digits,
      levels: study.hidden ? [] : study.levels,
      series: folded ? [] : studyPlotItems(study, first, last),
    })),
    bid: props.bid ?? undefined,
    look: { ...props.look, marks: priceMarks(plot), valueLabel: scale.percentLabel },
    breaks: props.sessionBreaks ? sessionBreaks(plot) : undefined,
    lockX: typeof lockTime === "number" ? geo.x(geo.barAt(lockTime)) : undefined,
    timeTicks: timeTicks(plot),
  };
}
