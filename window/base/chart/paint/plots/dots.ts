/*
 * Draws one dot per column at the value of the column's first bar, skipping columns without a
 * number there.
 */
import { columnsOf } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, crispWidth, isFiniteNumber } from "../pixels.ts";
import type { DotsItem } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";

export function paintStudyDots(ctx: Canvas, frame: ChartFrame, y: ToY, item: DotsItem, theme: ChartTheme): void {
  // A slot of 8 px gives a radius of 1.76. Below about 4.5 px it stays at 1, which picks the
  // square.
  const radius = Math.max(1, Math.min(2.5, frame.slot * 0.22));
  const centre = crispWidth(frame.ratio) / 2;
  ctx.fillStyle = themeColor(theme, item.color);
  for (const { x, first } of columnsOf(frame, item)) {
    const value = item.values[first];
    if (!isFiniteNumber(value)) continue;
    // The smallest dot has no roundness to show, and a square is much cheaper.
    if (radius === 1) {
      // Its area of 3.24 is close to the 3.14 of the round dot it replaces.
      ctx.fillRect(x + centre - 0.9, y(value) - 0.9, 1.8, 1.8);
      continue;
    }
    ctx.beginPath();
    ctx.arc(x + centre, y(value), radius, 0, 2 * Math.PI);
    ctx.fill();
  }
}
