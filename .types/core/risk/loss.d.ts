import type { RiskLimits } from "../../shared/risk.ts";
import type { Position, SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
/** Undefined where the currency can't be converted, NaN where the broker gives no tick value. */
export declare function lossInUsd(
  currency: string,
  info: SymbolInfo,
  volume: number,
  distance: number,
): number | undefined;
export declare function noTickValue(info: SymbolInfo, what: "order" | "change"): string;
/** The loss at the stop of a new order, or of a pending one that moves. */
export declare function riskProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  order: {
    volume: number;
    entry: number;
    sl?: number;
  },
): string[];
/** The loss at a position's new stop; a stop past the open price is a gain and always passes. */
export declare function movedStopProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  position: Position,
  sl: number,
): string[];
/** In the account's currency. */
export interface DayResult {
  realized: number;
  floating: number;
  total: number;
}
/**
 * What this program has made since midnight of the broker's clock. A deal counts by its position, so that closing by
 * hand or by the broker counts too.
 */
export declare function dayResult(
  guard: TradeGuard,
  serverTime: number,
  positions: readonly Position[],
): Promise<DayResult>;
/** `again`: asked at the confirmation. */
export declare function dailyLossProblems(
  limits: RiskLimits,
  currency: string,
  day: DayResult,
  again?: boolean,
): string[];
