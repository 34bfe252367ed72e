import { paintGrid, paintPriceLabels, paintTimeLabels, paintTimeLines, paintZones } from "./backdrop.ts";
import { paintCrosshair, timeTagSpan } from "./crosshair.ts";
import type { ChartFrame } from "./frame.ts";
import { paintLineLabels, paintLines, paintLineTags, profitChars } from "./lines.ts";
import { paintNewsMarks } from "./news-marks.ts";
import { paintPane } from "./pane.ts";
import { type Canvas, clipped } from "./pixels.ts";
import { type PlacedLabel, type ShownLine, shownLines } from "./placement.ts";
import type { PlotItem } from "./plot-item.ts";
import { paintLastPrice, paintPriceMarks } from "./price-marks.ts";
import { paintStudyPlot } from "./study-plot.ts";
import type { ChartTheme } from "./theme.ts";

/** These lie under the prices, whichever study they belong to. */
const FILLS: ReadonlySet<PlotItem["type"]> = new Set(["bg", "band", "boxes", "cloud", "profile", "vprofiles"]);

/**
 * Paints a whole frame, from the back to the front, on a context that is scaled to layout pixels. Answers where the
 * lines' labels stand.
 */
export function paintChart(ctx: Canvas, frame: ChartFrame, theme: ChartTheme): PlacedLabel[] {
  const { top, plotH } = frame;
  const lines = shownLines(frame);
  let labels: PlacedLabel[] = [];

  // The last row and column of the device's pixels may lie partly outside.
  ctx.clearRect(0, 0, frame.width + 1, frame.height + 1);
  ctx.textBaseline = "middle";
  paintGrid(ctx, frame, theme);
  paintPriceLabels(ctx, frame, lines, theme);
  clipped(ctx, frame, 0, top + plotH, () => {
    paintTimeLines(ctx, frame, theme);
    paintZones(ctx, frame, theme);
    paintLines(ctx, frame, lines, theme);
    for (const fills of [true, false])
      for (const item of frame.series)
        if (FILLS.has(item.type) === fills) paintStudyPlot(ctx, frame, frame.y, top, plotH, item, theme);
  });
  const tags = paintLineTags(ctx, frame, lines, theme);
  paintPriceMarks(ctx, frame, theme);
  ctx.save();
  frame.over?.();
  ctx.restore();
  paintLastPrice(ctx, frame, theme);
  // Over the last price's line, which lies close to every new position's and would strike its label through.
  clipped(ctx, frame, 0, top + plotH, () => {
    labels = paintLineLabels(ctx, frame, lines, theme);
  });
  frame.report?.({
    lines: tradeCount(lines),
    labels: labels.length,
    tags: tradeCount(tags),
    alerts: lines.length - tradeCount(lines),
    plLabels: labels.filter(profitChars).length,
  });
  for (const pane of frame.panes) paintPane(ctx, frame, pane, theme);
  paintTimeLabels(ctx, frame, theme, frame.cross && timeTagSpan(ctx, frame, frame.cross, theme));
  paintNewsMarks(ctx, frame, theme);
  if (frame.cross) paintCrosshair(ctx, frame, frame.cross, theme);
  return labels;
}

const tradeCount = (lines: readonly ShownLine[]): number => lines.filter(({ line }) => line.kind !== "alert").length;
