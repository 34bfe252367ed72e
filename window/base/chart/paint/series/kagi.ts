/*
 * Draws a kagi chart as thin and thick uprights joined by level shoulders, all as filled
 * rectangles. It goes over the same lines twice, once per weight, and each pass paints only the
 * parts that have its weight.
 */
import { endsThick } from "../../kinds/kagi.ts";
import { shownBars } from "../columns.ts";
import type { ChartFrame } from "../frame.ts";
import { type Canvas, crispWidth, halfPixel } from "../pixels.ts";
import type { CandlesItem } from "../plot-item.ts";
import type { ChartTheme } from "../theme.ts";
import { downColor, upColor } from "./sides.ts";

export function paintKagi(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const { look, ratio, y } = frame;
  // The line that has left the plot still reaches into it with its shoulder.
  const lines = shownBars(frame, { ...item, first: Math.max(0, item.first - 1) });
  // Where the next line after the shown ones stands, so that the last shoulder can run towards it.
  // At the end of the data there is none, and no shoulder either.
  const beyond = item.last + 1 < item.candles.length ? frame.x(item.last + 1) : undefined;

  for (const thick of [false, true]) {
    const wanted = thick ? 3 : 1.5;
    const width = crispWidth(ratio, wanted);
    // The near side of a stroke, so that adding the width to a rectangle's size covers the stroke
    // in full.
    const edge = (v: number) => halfPixel(v, ratio, wanted) - width / 2;
    const segment = (x1: number, x2: number, from: number, to: number) => {
      const [a, b] = [edge(y(from)), edge(y(to))];
      // The added width makes uprights and shoulders overlap at their corners, and gives a segment
      // of no length a square.
      ctx.fillRect(edge(x1), Math.min(a, b), edge(x2) - edge(x1) + width, Math.abs(a - b) + width);
    };
    ctx.fillStyle = thick ? upColor(look, theme) : downColor(look, theme);
    lines.forEach(({ x, bar }, k) => {
      // Several lines share this column: only the span of them all is drawn.
      if (bar.thick === undefined) {
        // Compares the direction with the pass: rising spans are thick, falling ones thin.
        if (bar.close >= bar.open === thick) segment(x, x, bar.low, bar.high);
        return;
      }
      // A line may change weight at flip. One that starts thin at 10, flips at 14 and closes at 16
      // gets 10 to 14 in the thin pass and 14 to 16 in the thick one.
      if (bar.thick === thick) segment(x, x, bar.open, bar.flip ?? bar.close);
      else if (bar.flip !== undefined) segment(x, x, bar.flip, bar.close);
      const next = lines[k + 1]?.x ?? beyond;
      // The shoulder lies at the close and has the weight with which the line ends, not the one it
      // started with.
      if (next !== undefined && endsThick(bar) === thick) segment(x, next, bar.close, bar.close);
    });
  }
}
