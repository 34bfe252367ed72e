import { type BarScale, columnsOf, isCrowded } from "../columns.ts";
import type { ToY } from "../frame.ts";
import { type Canvas, crispWidth, fillBetween, isFiniteNumber, snap } from "../pixels.ts";
import type { BarRange, BarValues } from "../plot-item.ts";
import { type Corner, fillBetweenEdges } from "../trace.ts";

/** A faint tint needs no finer edge than this. */
const TINT_STEP_PX = 3;

/** Two lines at one bar. */
export interface Pair {
  a: Corner;
  b: Corner;
  /** Whether a's value is at least b's. */
  over: boolean;
}

/** The runs of bars on which both lines have a value. */
export function pairRuns(scale: BarScale, y: ToY, as: BarValues, bs: BarValues, range: BarRange): Pair[][] {
  const runs: Pair[][] = [[]];
  const centre = crispWidth(scale.ratio) / 2;
  for (const column of columnsOf(scale, { first: Math.max(0, range.first - 1), last: range.last + 1 }, TINT_STEP_PX)) {
    const a = as[column.first];
    const b = bs[column.first];
    const x = scale.x(column.first) + centre;
    const run = runs[runs.length - 1];
    if (isFiniteNumber(a) && isFiniteNumber(b)) run.push({ a: { x, y: y(a) }, b: { x, y: y(b) }, over: a >= b });
    else if (run.length > 0) runs.push([]);
  }
  return runs.filter((run) => run.length > 1);
}

/** Tints what lies between the two lines. On crowded bars in upright strips: a jagged outline costs many times more. */
export function fillRun(ctx: Canvas, scale: BarScale, run: readonly Pair[]): void {
  if (!isCrowded(scale)) {
    fillBetweenEdges(
      ctx,
      run.map(({ a }) => a),
      run.map(({ b }) => b),
    );
    return;
  }
  const { ratio } = scale;
  for (let k = 1; k < run.length; k++) {
    const from = run[k - 1];
    const to = run[k];
    const left = snap(from.a.x, ratio);
    fillBetween(ctx, left, snap(to.a.x, ratio) - left, (from.a.y + to.a.y) / 2, (from.b.y + to.b.y) / 2, ratio);
  }
}
