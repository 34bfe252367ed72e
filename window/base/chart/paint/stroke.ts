import { type BarScale, isCrowded, lineUnit } from "./columns.ts";
import { type Canvas, crispWidth, strokeHLine } from "./pixels.ts";
import type { Point } from "./trace.ts";

/** With less room a bar, a line has too many corners to be stroked in one. */
const ROOMY_SLOT = 16;

/** In the context's stroke colour and dash. */
export function strokePoints(ctx: Canvas, scale: BarScale, points: readonly Point[], width: number): void {
  if (points.length === 0) return;
  const { x, y } = points[0];
  // A level, such as a pivot's, is as crisp as every other level line.
  if (points.every(({ top, bottom }) => top === y && bottom === y))
    strokeHLine(ctx, x, points[points.length - 1].x, y, scale.ratio, width);
  else if (scale.slot < ROOMY_SLOT) strokeStrands(ctx, scale, points, width);
  else strokeWhole(ctx, points, width);
}

export function strokeWhole(ctx: Canvas, points: readonly Point[], width: number): void {
  ctx.lineWidth = width;
  ctx.lineJoin = "round";
  ctx.beginPath();
  for (const { x, y } of points) ctx.lineTo(x, y);
  ctx.stroke();
}

/**
 * Without a graphics card, as on the rented servers where terminals often run, a stroke wider than one pixel of the
 * device takes over ten times as long as one that isn't. So a line of many corners is laid as thin strands side by side.
 */
function strokeStrands(ctx: Canvas, scale: BarScale, points: readonly Point[], width: number): void {
  const { ratio } = scale;
  const wide = Math.max(1, isCrowded(scale) ? Math.floor(width * ratio) : width * ratio);
  const strands = Math.ceil(wide);
  const lean = lineUnit(scale) - crispWidth(ratio);
  ctx.lineWidth = Math.min(width, 0.999 / ratio);
  for (let strand = 0; strand < strands; strand++)
    strokeStrand(ctx, points, strands === 1 ? 0 : ((strand / (strands - 1) - 0.5) * (wide - 1)) / ratio, lean);
}

/** `aside`: how far from the line's middle. `lean`: how far a column's upright stroke leans over. */
function strokeStrand(ctx: Canvas, points: readonly Point[], aside: number, lean: number): void {
  const dashed = ctx.getLineDash().length > 0;
  ctx.beginPath();
  for (let k = 0; k < points.length; k++) {
    const { x, y, top, bottom } = points[k];
    const before = points[Math.max(0, k - 1)];
    const after = points[Math.min(points.length - 1, k + 1)];
    if (bottom - top > 1) {
      // The column's bars went up and down within it: one upright stroke covers them all.
      const falls = lean > 0 || before.y <= after.y;
      ctx.lineTo(x + aside - lean, falls ? top : bottom);
      ctx.lineTo(x + aside, falls ? bottom : top);
    } else if (dashed || aside === 0 || k === 0 || k === points.length - 1) {
      // Dashes stay side by side only on strands of equal length.
      ctx.lineTo(x, y + aside);
    } else {
      const [dx, dy] = cornerOffset(before, points[k], after);
      ctx.lineTo(x + dx * aside, y + dy * aside);
    }
  }
  ctx.stroke();
}

/** How far a corner moves when both its sides move aside by one. A sharp one stops short: it would grow a spike. */
function cornerOffset(before: Point, at: Point, after: Point): [number, number] {
  const inLength = Math.sqrt((at.x - before.x) ** 2 + (at.y - before.y) ** 2) || 1;
  const outLength = Math.sqrt((after.x - at.x) ** 2 + (after.y - at.y) ** 2) || 1;
  const x = (at.x - before.x) / inLength + (after.x - at.x) / outLength;
  const y = (at.y - before.y) / inLength + (after.y - at.y) / outLength;
  const stretch = 2 / Math.max(0.7, x * x + y * y);
  return [-y * stretch, x * stretch];
}
