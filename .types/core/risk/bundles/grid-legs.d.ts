import type { Side, SymbolInfo } from "../../bridge/records.ts";
/**
 * The arithmetic of grids: orders of one side at equal distances, made in one go. The window draws with it what the
 * guard will check, so both always mean the same orders.
 */
export declare const GRID_MIN_ORDERS = 2;
export declare const GRID_MAX_ORDERS = 100;
type GridKind = "limit" | "stop";
export interface GridRequest {
  symbol: string;
  side: Side;
  kind: GridKind;
  orders: number;
  /** Price distance between neighbours. */
  step: number;
  /** Without it the first order is a market order. */
  first_price?: number;
  /** Lots of the first order. */
  volume: number;
  lot_mode?: "same" | "add" | "multiply";
  lot_add?: number;
  lot_multiplier?: number;
  /** `sl` is one price for all orders, or each order's distance; the same for `tp`. */
  sl_mode?: "price" | "distance" | "none";
  sl?: number;
  tp_mode?: "distance" | "price" | "basket" | "none";
  tp?: number;
  /** Profit of the whole grid, in account currency, at which it closes. */
  basket_profit?: number;
  /** Of the waiting orders. */
  expires_in_minutes?: number;
}
export interface GridLeg {
  /** Counts from 1. */
  n: number;
  type: "market" | GridKind;
  price: number;
  volume: number;
  sl?: number;
  tp?: number;
}
type LotFacts = Pick<SymbolInfo, "volume_step" | "volume_min">;
type GridFacts = LotFacts & Pick<SymbolInfo, "bid" | "ask" | "digits">;
export declare function gridComment(id: number): string;
export declare function gridIdOf(comment: string | undefined): number | undefined;
/** Whether the grid's prices step up (1) or down (-1). */
export declare function gridDirection(side: Side, kind: GridKind): 1 | -1;
/** The lots of order `i`, counted from 0. There is no upper bound: the guard refuses an order above its limit. */
export declare function gridLot(request: GridRequest, i: number, { volume_step, volume_min }: LotFacts): number;
/** The orders of a grid and what is wrong with them; a request that makes no sense has no orders. */
export declare function gridLegs(
  request: GridRequest,
  facts: GridFacts,
): {
  legs: GridLeg[];
  problems: string[];
};
interface GridTotals {
  volume: number;
  /** By volume. */
  average: number;
  /** 0 or below; null unless every order has a stop. */
  loss_if_all_sl: number | null;
  profit_if_all_tp: number | null;
}
/** `perLot` is the money that one whole unit of price moves for one lot. */
export declare function gridTotals(legs: GridLeg[], side: Side, perLot: number): GridTotals;
