import type { EntryZone } from "../../../core/analysis/entry-zones.ts";
import type { Side, SymbolInfo } from "../../../core/bridge/records.ts";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { OrderDraft } from "../../base/order-draft.ts";
import { changerOf } from "../../drawings/record.ts";

/** What a long or short drawing plans. */
export interface PlannedPosition {
  side: Side;
  entry: number;
  stop: number;
  target: number;
  /** The AI that has changed what the user had planned. */
  changer?: string;
}

export function plannedPosition(drawing: ChartDrawing): PlannedPosition | undefined {
  const { kind, points } = drawing;
  if ((kind !== "long" && kind !== "short") || points.length < 3) return undefined;
  const [entry, stop, target] = points.map(({ p }) => p);
  return { side: kind === "long" ? "BUY" : "SELL", entry, stop, target, changer: changerOf(drawing) };
}

type Price = Pick<SymbolInfo, "bid" | "ask" | "point" | "stops_level">;

/**
 * The order that would open the planned position: at the market only where the broker takes none that waits, since the
 * entry is another one there, and so is what the stop costs.
 */
export function positionDrawingToOrder(plan: PlannedPosition, { bid, ask, point, stops_level }: Price) {
  const { side, entry, stop: sl, target: tp } = plan;
  const buys = side === "BUY";
  const away = Math.abs(entry - (buys ? ask : bid));
  const canWait = (entry < bid || entry > ask) && away > (stops_level - 0.5) * point;
  if (!canWait) return { side, type: "market", sl, tp } as const;
  return { side, type: entry < bid === buys ? "limit" : "stop", price: entry, sl, tp } as const;
}

type ZoneLevels = Pick<EntryZone, "entry_price" | "suggested_sl" | "suggested_tp">;

/** The trade that an entry zone's figures show. Where the price has passed its entry, the form says so of the limit. */
export function zoneToOrder(zone: ZoneLevels, side: Side, price: Price): OrderDraft {
  const { entry_price: entry, suggested_sl: stop, suggested_tp: target } = zone;
  const order = positionDrawingToOrder({ side, entry, stop, target }, price);
  return order.type === "market" ? { ...order, insteadOf: { price: entry, risk: 0 } } : { ...order, type: "limit" };
}
