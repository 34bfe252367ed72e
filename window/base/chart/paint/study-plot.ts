/*
 * Sends one plot item to the painter of its type. Each test of `item.type` narrows the union, so a
 * painter receives an item of the right shape, and what is left for the last `else` is the
 * background. Nothing is kept between calls, so the caller's order alone decides what lies on top.
 */
import type { ChartFrame, ToY } from "./frame.ts";
import type { Canvas } from "./pixels.ts";
import type { PlotItem } from "./plot-item.ts";
import { paintStudyBand } from "./plots/band.ts";
import { paintStudyBg } from "./plots/bg.ts";
import { paintStudyBoxes } from "./plots/boxes.ts";
import { paintStudyCloud } from "./plots/cloud.ts";
import { paintStudyDots } from "./plots/dots.ts";
import { paintStudyHist } from "./plots/hist.ts";
import { paintStudyHLines } from "./plots/hlines.ts";
import { paintStudyLabels } from "./plots/labels.ts";
import { paintStudyLine, paintStudyLineTones } from "./plots/line.ts";
import { paintStudyMarks } from "./plots/marks.ts";
import { paintStudyProfile, paintStudyProfiles } from "./plots/profiles.ts";
import { paintPriceSeries } from "./price-series.ts";
import type { ChartTheme } from "./theme.ts";

/** Paints one item on the scale `y` of the prices or of a pane, which spans `height` from `top`. */
export function paintStudyPlot(
  ctx: Canvas,
  frame: ChartFrame,
  y: ToY,
  top: number,
  height: number,
  item: PlotItem,
  theme: ChartTheme,
): void {
  // Candles are handed no `y`, `top` or `height`, so a pane's scale has no effect on them: their
  // painter has only the frame to go by. The background, at the other end, gets `top` and `height`
  // in place of `y`. A new type of item needs a branch of its own, or it would reach that last
  // `else`.
  if (item.type === "candles") paintPriceSeries(ctx, frame, item, theme);
  else if (item.type === "line") (item.colors ? paintStudyLineTones : paintStudyLine)(ctx, frame, y, item, theme);
  else if (item.type === "hist") paintStudyHist(ctx, frame, y, item, theme);
  else if (item.type === "band") paintStudyBand(ctx, frame, y, item, theme);
  else if (item.type === "dots") paintStudyDots(ctx, frame, y, item, theme);
  else if (item.type === "labels") paintStudyLabels(ctx, frame, y, item, theme);
  else if (item.type === "boxes") paintStudyBoxes(ctx, frame, y, item, theme);
  else if (item.type === "cloud") paintStudyCloud(ctx, frame, y, item, theme);
  else if (item.type === "hlines") paintStudyHLines(ctx, frame, y, item, theme);
  else if (item.type === "marks") paintStudyMarks(ctx, frame, y, item, theme);
  else if (item.type === "profile") paintStudyProfile(ctx, frame, y, item, theme);
  else if (item.type === "vprofiles") paintStudyProfiles(ctx, frame, y, item, theme);
  else paintStudyBg(ctx, frame, top, height, item, theme);
}
