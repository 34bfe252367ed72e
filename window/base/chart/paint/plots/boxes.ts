/*
 * Draws boxes between two bars and two prices: a faint fill, then an outline, then a text where
 * there is room. Alpha is set back to 1 before the text, and so before the next box.
 */
import { freeSpots } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, crispWidth, snap, withText } from "../pixels.ts";
import type { BoxesItem } from "../plot-item.ts";
import { type ChartTheme, fontOf, themeColor } from "../theme.ts";

export function paintStudyBoxes(ctx: Canvas, frame: ChartFrame, y: ToY, item: BoxesItem, theme: ChartTheme): void {
  const { ratio, slot } = frame;
  const hair = crispWidth(ratio);
  const isFree = freeSpots(frame, 48, 12);
  ctx.lineWidth = hair;
  ctx.lineJoin = "miter";
  withText(ctx, fontOf(theme, 600, 10.5), "left", "top", () => {
    for (const { i1, i2, v1, v2, color, text, faded } of item.items) {
      // The two bars may come in either order. Without i2 the box has no end and runs to the
      // plot's right edge.
      const from = Math.min(i1, i2 ?? i1);
      const to = i2 === null ? null : Math.max(i1, i2);
      // One sum tests both prices, since a NaN or an infinity in either makes it non-finite.
      if (from > item.last || (to !== null && to < item.first) || !Number.isFinite(v1 + v2)) continue;
      const left = snap(frame.x(from) - slot / 2, ratio);
      const width = snap(to === null ? frame.plotW : frame.x(to) + slot / 2, ratio) - left;
      const top = snap(Math.min(y(v1), y(v2)), ratio);
      const height = snap(Math.max(y(v1), y(v2)), ratio) - top;

      ctx.fillStyle = themeColor(theme, color);
      ctx.globalAlpha = faded ? 0.05 : 0.12;
      ctx.fillRect(left, top, width, height);
      ctx.strokeStyle = themeColor(theme, color);
      ctx.globalAlpha = faded ? 0.45 : 1;
      ctx.strokeRect(left + hair / 2, top + hair / 2, width, height);
      ctx.globalAlpha = 1;
      if (!text || height < 11 || !isFree(left, top)) continue;
      ctx.fillStyle = theme.muted;
      // A box that begins left of the plot still shows its text, 4 px inside the plot.
      ctx.fillText(text, Math.max(left, 0) + 4, top + 2);
    }
  });
}
