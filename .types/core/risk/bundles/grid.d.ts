import type { TradeGuard } from "../guard.ts";
import { type GridRequest } from "./grid-legs.ts";
/** Previews a grid as one trade: the whole of it must fit the limits, and every order of it as well. */
export declare function previewGrid(
  guard: TradeGuard,
  request: GridRequest,
): Promise<
  import("../../../shared/orders.ts").TradePreview<{
    order: string;
    grid_id: number;
    comment: string;
    side: import("../../bridge/records.ts").Side;
    kind: "limit" | "stop";
    step: number;
    legs: {
      n: number;
      type: "market" | ("limit" | "stop");
      price: number;
      volume: number;
      sl?: number;
      tp?: number;
      entry_price: number;
      loss_if_sl: number | null;
      profit_if_tp: number | null;
    }[];
    bid: number;
    ask: number;
    total_volume: number;
    average_price: number;
    loss_if_all_sl: number | null;
    profit_if_all_tp: number | null;
    basket_profit: number | null;
    margin: number;
    currency: string;
    entries_after: string;
    warnings: string[];
  }>
>;
