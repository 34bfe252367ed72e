import { type BarScale, columnsOf } from "./columns.ts";
import type { ToY } from "./frame.ts";
import { type Canvas, crispWidth } from "./pixels.ts";
import type { BarRange, BarValues } from "./plot-item.ts";

/** A line where it crosses one column: it spans `top` to `bottom` there and leaves at `y`. */
export interface Point {
  /** The column's last bar. */
  i: number;
  x: number;
  y: number;
  top: number;
  bottom: number;
}

/** The unbroken pieces of a line; a missing value is never bridged. `values` may start at bar `offset`. */
export function tracePieces(scale: BarScale, y: ToY, values: BarValues, range: BarRange, offset = 0): Point[][] {
  const pieces: Point[][] = [];
  let piece: Point[] | undefined;
  const centre = crispWidth(scale.ratio) / 2;
  const last = Math.min(range.last, offset + values.length - 1);
  for (const column of columnsOf(scale, { first: range.first, last })) {
    let least = Number.POSITIVE_INFINITY;
    let most = Number.NEGATIVE_INFINITY;
    let latest = 0;
    for (let i = column.first - offset, end = column.last - offset; i <= end; i++) {
      const value = values[i];
      if (value === null || !Number.isFinite(value)) continue;
      if (value < least) least = value;
      if (value > most) most = value;
      latest = value;
    }
    if (least > most) {
      piece = undefined;
      continue;
    }
    if (!piece) {
      piece = [];
      pieces.push(piece);
    }
    const at = y(latest);
    const [a, b] = least === most ? [at, at] : [y(least), y(most)];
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
