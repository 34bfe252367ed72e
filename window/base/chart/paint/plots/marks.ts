/*
 * Draws triangles that point at a price from below (dir 1) or from above (dir -1), with an
 * optional text beyond the base.
 */
import { freeSpots } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, halfPixel, withText } from "../pixels.ts";
import type { MarksItem } from "../plot-item.ts";
import { type ChartTheme, fontOf, themeColor } from "../theme.ts";

export function paintStudyMarks(ctx: Canvas, frame: ChartFrame, y: ToY, item: MarksItem, theme: ChartTheme): void {
  const half = Math.max(4, Math.min(7, frame.slot * 0.45));
  const isFree = freeSpots(frame, 4 * half, 4 * half);
  withText(ctx, fontOf(theme, 600, 10.5), "center", "top", () => {
    for (const { i, v, dir, color, text } of item.items) {
      if (i < item.first || i > item.last || !Number.isFinite(v)) continue;
      // Canvas y grows downwards. With y 100, dir 1 and a slot of 10, half is 4.5, the tip lies at
      // 106, the base at 112.75 and the text starts at 114.75.
      const tip = y(v) + 6 * dir;
      if (!isFree(frame.x(i), tip)) continue;
      const x = halfPixel(frame.x(i), frame.ratio);
      const base = tip + 1.5 * half * dir;
      ctx.fillStyle = themeColor(theme, color);
      ctx.beginPath();
      ctx.moveTo(x, tip);
      ctx.lineTo(x - half, base);
      ctx.lineTo(x + half, base);
      ctx.fill();
      if (!text) continue;
      // The text hangs from its anchor or stands on it, so that it grows away from the triangle.
      ctx.textBaseline = dir === 1 ? "top" : "bottom";
      ctx.fillText(text, x, base + 2 * dir);
    }
  });
}
