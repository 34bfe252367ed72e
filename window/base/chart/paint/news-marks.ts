/*
 * Marks each news event with a dotted line down the plot and a small triangle standing on its
 * floor.
 */
import type { ChartFrame } from "./frame.ts";
import { type Canvas, halfPixel, strokeVLine, withPen } from "./pixels.ts";
import type { ChartTheme } from "./theme.ts";

export function paintNewsMarks(ctx: Canvas, { events, ratio, top, plotH }: ChartFrame, theme: ChartTheme): void {
  const floor = top + plotH;
  withPen(ctx, ratio, { color: theme.news, alpha: 0.75, dash: [1, 4] }, () => {
    for (const { x } of events) strokeVLine(ctx, x, top, floor, ratio);
  });
  // The triangles rely on the fill colour that withPen leaves set; its opacity is already back to
  // 1.
  for (const event of events) {
    const x = halfPixel(event.x, ratio);
    ctx.beginPath();
    ctx.moveTo(x - 5, floor);
    ctx.lineTo(x + 5, floor);
    ctx.lineTo(x, floor - 8);
    ctx.fill();
  }
}
