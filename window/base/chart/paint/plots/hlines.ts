/*
 * Draws level lines from one bar to another, or to the plot's right edge when i2 is null, each
 * with an optional text above its right end.
 */
import { freeSpots } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, strokeHLine, withPen, withText } from "../pixels.ts";
import type { HLinesItem } from "../plot-item.ts";
import { type ChartTheme, fontOf, themeColor } from "../theme.ts";

export function paintStudyHLines(ctx: Canvas, frame: ChartFrame, y: ToY, item: HLinesItem, theme: ChartTheme): void {
  const { plotW, ratio, slot } = frame;
  const isFree = freeSpots(frame, 48, 12);
  withText(ctx, fontOf(theme, 600, 10.5), "right", "bottom", () => {
    for (const { v, i1, i2, color, text, dash } of item.items) {
      if (!Number.isFinite(v) || i1 > item.last || (i2 !== null && i2 < item.first)) continue;
      // Both ends are held inside the plot, which also keeps the text of a line that runs on
      // beyond it in view. Nothing swaps the ends, so i1 has to be the left one.
      const left = Math.max(0, frame.x(i1) - slot / 2);
      const right = i2 === null ? plotW : Math.min(plotW, frame.x(i2) + slot / 2);
      withPen(ctx, ratio, { color: themeColor(theme, color), dash }, () => {
        strokeHLine(ctx, left, right, y(v), ratio);
        if (text && isFree(right, y(v))) ctx.fillText(text, right - 4, Math.round(y(v)) - 2);
      });
    }
  });
}
