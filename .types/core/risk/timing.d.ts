import type { SymbolInfo } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";
/** The ends of "HH:MM-HH:MM" in minutes of the day. */
export declare function hourRange(range: string): [from: number, to: number];
/** Equal ends mean the whole day; a range may cross midnight. */
export declare function insideHours(range: string, ms: number): boolean;
/** Whether now is a time for new orders. */
export declare function timingProblems(guard: TradeGuard, info: SymbolInfo, serverTime: number): Promise<string[]>;
export declare function hourlyProblems(guard: TradeGuard): string[];
