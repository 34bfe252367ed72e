import { round } from "../core/analysis/round.ts";
import type { ChartDrawing, DrawingPoint } from "./drawings.ts";

/** Where an alert waits for the price; `price2` is the other edge of a channel. */
export interface AlertLevel {
  price: number;
  price2?: number;
}

const LEVEL_KINDS: readonly string[] = ["hline", "hray", "zone"];

type Prices = readonly Pick<DrawingPoint, "p">[];

/** As an alert on them has them: an AI may draw between two prices. */
const edgesOf = (points: Prices, digits: number) => {
  const prices = points.map(({ p }) => round(p, digits));
  return { low: Math.min(...prices), high: Math.max(...prices) };
};

/** What changes in an alert that stands on a level or on an edge of a zone when that moves; none if it stands elsewhere. */
export function movedAlong(
  { price, price2, digits }: AlertLevel & { digits: number },
  { kind, points }: Pick<ChartDrawing, "kind" | "points">,
  to: Prices,
  bid?: number,
): AlertLevel | undefined {
  if (!LEVEL_KINDS.includes(kind)) return undefined;
  const [was, is] = [edgesOf(points, digits), edgesOf(to, digits)];
  // If the zone has come to the other side of the price, that enters it by its other edge.
  const turned = bid !== undefined && ((bid > was.high && bid < is.low) || (bid < was.low && bid > is.high));
  const [low, high] = turned ? [is.high, is.low] : [is.low, is.high];
  const placed = (at: number) => (at === was.low ? low : at === was.high ? high : at);
  const moved = { price: placed(price), ...(price2 !== undefined && { price2: placed(price2) }) };
  return moved.price === price && moved.price2 === price2 ? undefined : moved;
}
