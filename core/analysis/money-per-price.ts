import type { SymbolInfo } from "../bridge/records.ts";

/** What one whole unit of price moves this volume, in the account's currency; NaN while the broker gives no tick value. */
export function moneyPerPrice(info: Pick<SymbolInfo, "tick_value" | "tick_size">, volume = 1): number {
  if (!(info.tick_value > 0 && info.tick_size > 0)) return Number.NaN;
  return (info.tick_value / info.tick_size) * volume;
}
