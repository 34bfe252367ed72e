import type { AccountInfo, SymbolInfo } from "../bridge/records.ts";

/** What one whole unit of price moves this volume, in the account's currency; NaN while the broker gives no tick value. */
export function moneyPerPrice(info: Pick<SymbolInfo, "tick_value" | "tick_size">, volume = 1): number {
  if (!(info.tick_value > 0 && info.tick_size > 0)) return Number.NaN;
  return (info.tick_value / info.tick_size) * volume;
}

const whole = (currency = "") => (currency.toUpperCase() === "USC" ? "USD" : currency.toUpperCase());

/** EURUSD and gold price one thing in a currency. An index, a share or oil is told with the same currency twice. */
export const isPair = (base: string, profit: string): boolean => whole(base) !== whole(profit);

/**
 * USDJPY on a dollar account, EURUSD on one in euros: the profit is changed back at the very price that moves, so a unit of
 * price is worth less the higher it stands. So it is for USDJPY on an account in rupiah, to which the dollar is taken to
 * stand still. How the money of a cross moves there can't be known: it is taken to stay.
 */
export function isChangedAtItsPrice(
  { currency_base, currency_profit }: Pick<SymbolInfo, "currency_base" | "currency_profit">,
  account: Pick<AccountInfo, "currency">,
): boolean {
  const [base, profit, own] = [currency_base, currency_profit, account.currency].map(whole);
  return base !== profit && profit !== own && (base === own || base === "USD");
}

export type MoneyFacts = Pick<SymbolInfo, "tick_value" | "tick_size" | "bid" | "currency_base" | "currency_profit">;

/** How many times its worth of now a unit of price has once the price stands at `end`. */
export function worthAt(end: number, info: MoneyFacts, currency: string): number {
  return end > 0 && info.bid > 0 && isChangedAtItsPrice(info, { currency }) ? info.bid / end : 1;
}

/** For the result of what is closed at `end`, such as a stop: the broker changes it at the price of that moment. */
export const moneyPerPriceAt = (end: number, info: MoneyFacts, currency: string, volume = 1): number =>
  moneyPerPrice(info, volume) * worthAt(end, info, currency);
