import { type ChartDrawing, type DrawingPoint, isFreehandKind } from "../../../shared/drawings.ts";
import { onTick } from "../../../shared/on-tick.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { roundTo } from "../../base/chart/view/numbers.ts";
import { KINDS } from "../kinds/index.ts";
import type { Spot } from "../kinds/parts/picture.ts";
import { magnet } from "../prefs.ts";

type Shape = Pick<ChartDrawing, "kind" | "points">;

/** Whether the store takes these points: a chart can be dragged to times and prices below zero, which it refuses. */
export const storable = (points: readonly DrawingPoint[]): boolean => points.every(({ t, p }) => t >= 0 && p > 0);

export const snapped = (geo: ChartGeometry, { x, y }: Spot): DrawingPoint => geo.snap(x, y, magnet.get());

/** A point of a freehand stroke: it may lie between the bars, and be finer than the symbol's prices. */
export const freePoint = (geo: ChartGeometry, { x, y }: Spot): DrawingPoint => ({
  t: Math.round(geo.timeOfIndex(geo.indexOfX(x))),
  p: roundTo(geo.priceOfY(y), geo.digits + 1),
});

/** Up and down it goes by pixels, so that it keeps its shape on a logarithmic scale. */
export function shifted({ kind, points }: Shape, geo: ChartGeometry, bars: number, dy: number): DrawingPoint[] {
  const rounded = (price: number) =>
    isFreehandKind(kind) ? roundTo(price, geo.digits + 1) : onTick(price, geo.digits, geo.tickSize);
  return points.map(({ t, p }) => ({
    t: bars === 0 ? t : Math.round(geo.timeOfIndex(geo.indexOfTime(t) + bars)),
    p: dy === 0 ? p : rounded(geo.priceOfY(geo.y(p) + dy)),
  }));
}

/** With one point at another place, and the others as the kind wants them then. */
export function withPoint({ kind, points }: Shape, grip: number, point: DrawingPoint): DrawingPoint[] {
  const moved = points.with(grip, point);
  return KINDS[kind].reshaped?.(moved, grip) ?? moved;
}

/** Where a drag from `from` to `to` puts the points: by one grip, or as a whole. */
export function dragged(shape: Shape, grip: number | null, geo: ChartGeometry, from: Spot, to: Spot): DrawingPoint[] {
  const { kind, points } = shape;
  if (grip !== null) return withPoint(shape, grip, snapped(geo, to));
  if (kind === "hline") return [{ t: points[0].t, p: snapped(geo, to).p }];
  return shifted(shape, geo, Math.round((to.x - from.x) / geo.slot), to.y - from.y);
}
