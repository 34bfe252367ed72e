import type { RiskLimits } from "../../shared/risk.ts";
import type { Side, SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
/** A value is above a limit only when it exceeds it by more than this: binary fractions are noisy. */
export declare const EPS = 1e-9;
export declare function symbolAllowed(guard: TradeGuard, symbol: string): Promise<boolean>;
export declare function notAllowed(limits: RiskLimits, symbol: string, anyMore?: string): string;
export declare function lotProblems(limits: RiskLimits, volume: number): string[];
export declare function minimumProblems(info: SymbolInfo, volume: number): string[];
export declare function stepProblems(info: SymbolInfo, volume: number): string[];
export declare function spreadProblems(limits: RiskLimits, info: SymbolInfo, now?: string): string[];
/** Whether both levels lie on their side of the price, far enough away. `ref` names the price in the texts. */
export declare function stopProblems(
  side: Side,
  price: number,
  sl: number | undefined,
  tp: number | undefined,
  info: SymbolInfo,
  ref?: string,
): string[];
