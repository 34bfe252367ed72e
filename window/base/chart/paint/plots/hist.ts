/*
 * Draws uprights between the zero line and each value, in one pass per colour so that the pen is
 * set once for many bars.
 */
import type { ChartFrame, ToY } from "../frame.ts";
import { bodyLeft, type Canvas, candleBodyWidth, crispWidth, paintUprights, withPen } from "../pixels.ts";
import type { HistItem } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";
import { tracePieces } from "../trace.ts";

export function paintStudyHist(ctx: Canvas, frame: ChartFrame, y: ToY, item: HistItem, theme: ChartTheme): void {
  const { ratio } = frame;
  const { values, tone, plain } = item;
  const width = candleBodyWidth(frame.slot, ratio);
  const zero = y(0);
  const points = tracePieces(frame, y, values, item, { unit: crispWidth(ratio) }).flat();
  // A plain colour wins, then the tone's sign, then the value's own. A value of 0 counts as up,
  // but a tone of 0 as down.
  const colorAt = (i: number) => plain ?? ((tone ? tone[i] > 0 : (values[i] ?? 0) >= 0) ? item.up : item.down);
  // The set merges equal up and down colours, or each bar would be painted twice and its
  // translucent tint would double.
  for (const color of new Set(plain ? [plain] : [item.up, item.down]))
    withPen(ctx, ratio, { color: themeColor(theme, color), alpha: 0.7 }, () => {
      paintUprights(ctx, ratio, width, (upright) => {
        for (const { i, x, top, bottom } of points)
          if (colorAt(i) === color)
            upright(bodyLeft(x - crispWidth(ratio) / 2, width, ratio), Math.min(top, zero), Math.max(bottom, zero));
      });
    });
}
