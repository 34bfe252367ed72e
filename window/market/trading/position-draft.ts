import type { Side } from "../../../core/bridge/records.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { OrderDraft } from "../../base/order-draft.ts";
import type { LiveQuote } from "../../candles/quote-store.ts";

/** What a long or short drawing plans. */
export interface PlannedPosition {
  side: Side;
  entry: number;
  stop: number;
  target: number;
}

export function plannedPosition({ kind, points }: ChartDrawing): PlannedPosition | undefined {
  if ((kind !== "long" && kind !== "short") || points.length < 3) return undefined;
  const [entry, stop, target] = points.map(({ p }) => p);
  return { side: kind === "long" ? "BUY" : "SELL", entry, stop, target };
}

export interface Market {
  quote: LiveQuote | null;
  point: number | undefined;
}

/** An entry this near the price makes a market order. */
const NEAR_POINTS = 10;

/** The order that would open the planned position. */
export function positionDrawingToOrder(plan: PlannedPosition, { quote, point = 0.01 }: Market): OrderDraft {
  const { side, entry, stop: sl, target: tp } = plan;
  const price = (side === "BUY" ? quote?.ask : quote?.bid) ?? entry;
  const pointsAway = Math.round(Math.abs(entry - price) / point);
  if (pointsAway <= Math.max(NEAR_POINTS, 2 * (quote?.spread ?? 0))) return { side, type: "market", sl, tp };
  return { side, type: entry < price === (side === "BUY") ? "limit" : "stop", price: entry, sl, tp };
}
