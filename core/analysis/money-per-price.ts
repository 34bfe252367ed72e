import type { AccountInfo, SymbolInfo } from "../bridge/records.ts";

/** What one whole unit of price moves this volume, in the account's currency; NaN while the broker gives no tick value. */
export function moneyPerPrice(info: Pick<SymbolInfo, "tick_value" | "tick_size">, volume = 1): number {
  if (!(info.tick_value > 0 && info.tick_size > 0)) return Number.NaN;
  return (info.tick_value / info.tick_size) * volume;
}

const whole = (currency: string) => (currency.toUpperCase() === "USC" ? "USD" : currency.toUpperCase());

/**
 * USDJPY on a dollar account, EURUSD on one in euros: the profit is changed back at the very price that moves, so a unit of
 * price is worth less the higher it stands.
 */
export const pricesOwnCurrency = (info: Pick<SymbolInfo, "currency_base">, account: Pick<AccountInfo, "currency">) =>
  whole(info.currency_base) === whole(account.currency);
