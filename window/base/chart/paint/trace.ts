import { type BarScale, columnsOf, lineUnit } from "./columns.ts";
import type { ToY } from "./frame.ts";
import { type Canvas, crispWidth } from "./pixels.ts";
import type { BarRange, BarValues } from "./plot-item.ts";
import { SpanReader } from "./span-reader.ts";

/** A line where it crosses one column: it spans `top` to `bottom` there and leaves at `y`. */
export interface Point {
  /** The column's last bar. */
  i: number;
  x: number;
  y: number;
  top: number;
  bottom: number;
}

interface Reading {
  /** The bar at which the values start. */
  offset?: number;
  /** How wide a column of crowded bars is. */
  unit?: number;
}

/** The unbroken pieces of a line; a missing value is never bridged. */
export function tracePieces(
  scale: BarScale,
  y: ToY,
  values: BarValues,
  range: BarRange,
  { offset = 0, unit = lineUnit(scale) }: Reading = {},
): Point[][] {
  const pieces: Point[][] = [];
  let piece: Point[] = [];
  const span = new SpanReader(values, unit / scale.slot);
  const centre = crispWidth(scale.ratio) / 2;
  const last = Math.min(range.last, offset + values.length - 1);
  for (const column of columnsOf(scale, { first: range.first, last }, unit)) {
    if (!span.read(column.first - offset, column.last - offset)) {
      if (piece.length > 0) piece = [];
      continue;
    }
    if (piece.length === 0) pieces.push(piece);
    const at = y(span.latest);
    const single = span.least === span.most;
    const a = single ? at : y(span.least);
    const b = single ? at : y(span.most);
    piece.push({ i: column.last, x: column.x + centre, y: at, top: Math.min(a, b), bottom: Math.max(a, b) });
  }
  return pieces;
}

export type Corner = Pick<Point, "x" | "y">;

/** Fills along one edge and back along the other. */
export function fillBetweenEdges(ctx: Canvas, forth: readonly Corner[], back: readonly Corner[]): void {
  ctx.beginPath();
  for (const { x, y } of forth) ctx.lineTo(x, y);
  for (let k = back.length - 1; k >= 0; k--) ctx.lineTo(back[k].x, back[k].y);
  ctx.fill();
}
