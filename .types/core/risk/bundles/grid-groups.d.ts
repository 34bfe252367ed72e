import type { PendingOrder, Side } from "../../bridge/records.ts";
import type { TradeGuard } from "../guard.ts";
import { type Levels } from "../previews/prepared.ts";

interface GridMember {
  ticket: number;
  volume: number;
  price_open: number;
  sl: number;
  tp: number;
  /** Epoch seconds of the broker's clock: opened, or placed. */
  time: number;
}
interface GridPosition extends GridMember {
  kind: "position";
  type: Side;
  /** With swap. */
  profit: number;
}
interface GridOrder extends GridMember {
  kind: "order";
  type: PendingOrder["type"];
}
/** What is left of one grid on the account. */
export interface GridGroup {
  grid_id: number;
  symbol: string;
  side: Side;
  positions: GridPosition[];
  orders: GridOrder[];
  filled: number;
  waiting: number;
  volume_filled: number;
  average_open: number | null;
  floating: number;
  basket_profit: number | null;
  started: number;
}
/** The latest first. */
export declare function listGrids(guard: TradeGuard): Promise<GridGroup[]>;
export type GridAction = "modify" | "cancel" | "close" | "close_all";
export declare function previewGridAction(
  guard: TradeGuard,
  grid_id: number,
  action: GridAction,
  levels: Levels,
): Promise<
  import("../../../shared/orders.ts").TradePreview<{
    order: string;
    grid_id: number;
    grid_action: GridAction;
    positions: number;
    orders: number;
    new_sl?: number | null | undefined;
    new_tp?: number | null | undefined;
    estimated_result?: number | undefined;
    steps: string[];
  }>
>;
