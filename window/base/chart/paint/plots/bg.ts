/*
 * Tints the background behind stretches of bars, holding each rectangle back until the colour
 * changes or the columns end.
 */
import { columnsOf } from "../columns.ts";
import type { ChartFrame } from "../frame.ts";
import { type Canvas, snap } from "../pixels.ts";
import type { BgItem } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";

/** Neighbours of one colour are one rectangle: two translucent ones would show their seam. */
export function paintStudyBg(
  ctx: Canvas,
  frame: ChartFrame,
  top: number,
  height: number,
  item: BgItem,
  theme: ChartTheme,
): void {
  const edge = (i: number) => snap(frame.x(i) - frame.slot / 2, frame.ratio);
  const columns = columnsOf(frame, item);
  let from = item.first;
  ctx.globalAlpha = 0.14;
  columns.forEach(({ first, last }, k) => {
    const color = item.values(first);
    // With columns of one bar, red on 3 to 5 and blue on 6, nothing is painted until 5, then one
    // rectangle from edge(3) to edge(6).
    if (k + 1 < columns.length && item.values(last + 1) === color) return;
    if (color) {
      ctx.fillStyle = themeColor(theme, color);
      ctx.fillRect(edge(from), top, edge(last + 1) - edge(from), height);
    }
    // A run without a colour paints nothing but must still move the start on.
    from = last + 1;
  });
  ctx.globalAlpha = 1;
}
