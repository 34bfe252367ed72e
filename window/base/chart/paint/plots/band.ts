/*
 * Tints the space between an upper and a lower line, run by run, so that a bar at which either has
 * no value leaves a gap.
 */
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, withPen } from "../pixels.ts";
import type { BandItem } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";
import { fillRun, pairRuns } from "./pairs.ts";

export function paintStudyBand(ctx: Canvas, frame: ChartFrame, y: ToY, item: BandItem, theme: ChartTheme): void {
  withPen(ctx, frame.ratio, { color: themeColor(theme, item.color), alpha: 0.08 }, () => {
    for (const run of pairRuns(frame, y, item.upper, item.lower, item)) fillRun(ctx, frame, run);
  });
}
