/*
 * Marks news times on a chart, first all the dotted lines in one pen, then a filled triangle for
 * each.
 */
import type { Easel } from "../../base/chart/layer.ts";
import { halfPixel, strokeVLine, withPen } from "../../base/chart/paint/pixels.ts";

/** A dotted line at each place, with a triangle at its foot. */
export function paintNews({ ctx, ratio, color }: Easel, places: readonly { x: number }[], top: number, floor: number) {
  withPen(ctx, ratio, { color: color("var(--warn)"), alpha: 0.75, dash: [1, 4] }, () => {
    for (const { x } of places) strokeVLine(ctx, x, top, floor, ratio);
  });
  for (const place of places) {
    const x = halfPixel(place.x, ratio);
    // Without a fresh path each fill would paint the earlier triangles again.
    ctx.beginPath();
    ctx.moveTo(x - 5, floor);
    ctx.lineTo(x + 5, floor);
    ctx.lineTo(x, floor - 8);
    ctx.fill();
  }
}
