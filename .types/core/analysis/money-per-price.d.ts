import type { SymbolInfo } from "../bridge/records.ts";
/** What one whole unit of price moves this volume, in the account's currency; NaN while the broker gives no tick value. */
export declare function moneyPerPrice(info: SymbolInfo, volume?: number): number;
