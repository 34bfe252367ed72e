import type { AxisTag } from "../layer.ts";
import { paintTags } from "./axis-tag.ts";
import { paintGrid, paintPriceLabels, paintTimeLabels, paintTimeLines } from "./backdrop.ts";
import { paintCrosshair, timeTagSpan } from "./crosshair.ts";
import type { ChartFrame, FramePainters } from "./frame.ts";
import { paintPane } from "./pane.ts";
import { type Canvas, clipped } from "./pixels.ts";
import { shownTags } from "./placement.ts";
import type { PlotItem } from "./plot-item.ts";
import { paintLastPrice, paintPriceMarks } from "./price-marks.ts";
import { paintStudyPlot } from "./study-plot.ts";
import type { ChartTheme } from "./theme.ts";

/** These lie under the prices, whichever study they belong to. */
const FILLS: ReadonlySet<PlotItem["type"]> = new Set(["bg", "band", "boxes", "cloud", "profile", "vprofiles"]);

/**
 * Paints a whole frame, from the back to the front, on a context that is scaled to layout pixels. Answers the tags that
 * found room on the price axis.
 */
export function paintChart(ctx: Canvas, frame: ChartFrame, theme: ChartTheme, others?: FramePainters): AxisTag[] {
  const { top, plotH } = frame;
  const tags = shownTags(frame);

  // The last row and column of the device's pixels may lie partly outside.
  ctx.clearRect(0, 0, frame.width + 1, frame.height + 1);
  ctx.textBaseline = "middle";
  paintGrid(ctx, frame, theme);
  paintPriceLabels(ctx, frame, tags, theme);
  clipped(ctx, frame, 0, top + plotH, () => {
    paintTimeLines(ctx, frame, theme);
    others?.behind();
    for (const fills of [true, false])
      for (const item of frame.series)
        if (FILLS.has(item.type) === fills) paintStudyPlot(ctx, frame, frame.y, top, plotH, item, theme);
  });
  const placed = paintTags(ctx, frame, tags, theme);
  paintPriceMarks(ctx, frame, theme);
  others?.over();
  paintLastPrice(ctx, frame, theme);
  for (const pane of frame.panes) paintPane(ctx, frame, pane, theme);
  paintTimeLabels(ctx, frame, theme, frame.cross && timeTagSpan(ctx, frame, frame.cross, theme));
  // Over the last price's line too, which would strike through any text that lies close to it.
  others?.front();
  if (frame.cross) paintCrosshair(ctx, frame, frame.cross, theme);
  return placed.map(({ tag }) => tag);
}
