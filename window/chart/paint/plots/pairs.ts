import { type BarScale, columnsOf } from "../columns.ts";
import type { ToY } from "../frame.ts";
import { crispWidth, isFiniteNumber } from "../pixels.ts";
import type { BarRange, BarValues } from "../plot-item.ts";
import type { Corner } from "../trace.ts";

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

export const edgesOf = (run: readonly Pair[]): [Corner[], Corner[]] => [run.map(({ a }) => a), run.map(({ b }) => b)];
