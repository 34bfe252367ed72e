/*
 * Draws texts in rounded plates centred on a bar and a price, dropping those out of range, without
 * a finite price or without a free spot.
 */
import { freeSpots } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, snap, withText } from "../pixels.ts";
import type { LabelsItem } from "../plot-item.ts";
import { type ChartTheme, fontOf, themeColor } from "../theme.ts";

const HEIGHT = 18;

export function paintStudyLabels(ctx: Canvas, frame: ChartFrame, y: ToY, item: LabelsItem, theme: ChartTheme): void {
  const isFree = freeSpots(frame, 2 * HEIGHT, HEIGHT);
  ctx.lineWidth = 1.25;
  withText(ctx, fontOf(theme, 600, 11), "center", "middle", () => {
    for (const { i, v, text, color } of item.items) {
      if (i < item.first || i > item.last || !Number.isFinite(v) || !isFree(frame.x(i), y(v))) continue;
      const [x, middle] = [frame.x(i), snap(y(v), frame.ratio)];
      // Measured in the font that withText has set, plus 5 px of room on either side. Measuring
      // outside this callback would use another font.
      const width = ctx.measureText(text).width + 10;
      ctx.beginPath();
      ctx.roundRect(x - width / 2, middle - HEIGHT / 2, width, HEIGHT, 5);
      // The plate is filled before its border and text, so that it hides the chart behind the
      // words.
      ctx.fillStyle = theme.panel;
      ctx.fill();
      ctx.strokeStyle = themeColor(theme, color);
      ctx.stroke();
      ctx.fillStyle = theme.ink;
      ctx.fillText(text, x, middle + 0.5);
    }
  });
}
