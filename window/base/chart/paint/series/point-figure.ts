/*
 * Draws point-and-figure columns: a stack of X marks for a rising bar and of O marks for a falling
 * one, each mark one `box` of price high. The bars come split by direction from `sides`, so the
 * colours are set once for each direction, and a bar's marks share one path and one stroke.
 */
import { shownBars } from "../columns.ts";
import type { ChartFrame } from "../frame.ts";
import { type Canvas, fillBetween, halfPixel, snap } from "../pixels.ts";
import type { CandlesItem } from "../plot-item.ts";
import type { ChartTheme } from "../theme.ts";
import { sides } from "./sides.ts";

/** Under this many pixels an X can't be told from an O. */
const LEAST_GLYPH = 3;

export function paintPointFigure(
  ctx: Canvas,
  frame: ChartFrame,
  item: CandlesItem,
  theme: ChartTheme,
  box: number,
): void {
  const { ratio, slot, y } = frame;
  ctx.lineWidth = 1.2;
  for (const { up, color, bars } of sides(shownBars(frame, item), frame.look, theme)) {
    ctx.strokeStyle = color;
    ctx.fillStyle = color;
    for (const { x, bar } of bars) {
      const centre = halfPixel(x, ratio);
      const tall = Math.abs(y(bar.low) - y(bar.low + box));
      const width = Math.max(LEAST_GLYPH, Math.min(slot - 4, tall - 2, 28));
      if (tall < LEAST_GLYPH || slot < LEAST_GLYPH) {
        fillBetween(ctx, snap(centre - width / 2, ratio), snap(width, ratio), y(bar.high), y(bar.low), ratio);
        continue;
      }
      const rx = (width - 1) / 2;
      const ry = Math.max(1, tall / 2 - 1);
      const boxes = Math.max(1, Math.round((bar.high - bar.low) / box));
      // Boxes far outside the visible prices are skipped, with one to spare at either end. With
      // `box` 10, a bar from 100 to 200 and prices from 130 to 160 in view, `from` is 2 and `to`
      // is 7, so five of the ten boxes are drawn.
      const from = Math.max(0, Math.floor((frame.lo - bar.low) / box) - 1);
      const to = Math.min(boxes, Math.ceil((frame.hi - bar.low) / box) + 1);
      ctx.beginPath();
      for (let k = from; k < to; k++) {
        const middle = (y(bar.low + k * box) + y(bar.low + (k + 1) * box)) / 2;
        if (up) {
          ctx.moveTo(centre - rx, middle - ry);
          ctx.lineTo(centre + rx, middle + ry);
          ctx.moveTo(centre + rx, middle - ry);
          ctx.lineTo(centre - rx, middle + ry);
        } else {
          // An ellipse is joined to the path's last point by a line. Moving to its rightmost point
          // first, where angle 0 lies, keeps a stray line from running between two O marks.
          ctx.moveTo(centre + rx, middle);
          ctx.ellipse(centre, middle, rx, ry, 0, 0, 2 * Math.PI);
        }
      }
      ctx.stroke();
    }
  }
}
