import { t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";

/** How many times the price, or what part of it, a level may be before it seems to be meant for another symbol. */
const FARTHEST = 2;

interface SymbolPrice {
  symbol: string;
  price: number;
  digits: number;
}

/** What to ask before an alert waits for a level that the price may never come to; none for one that it may. */
export function farLevelText(level: number, { symbol, price, digits }: SymbolPrice): string | undefined {
  if (level <= price * FARTHEST && level * FARTHEST >= price) return undefined;
  return t("{symbol} sekarang {is}, jauh dari {level}. Periksa simbolnya. Kalau memang benar, tekan sekali lagi.", {
    symbol,
    is: formatNumber(price, digits),
    level: formatNumber(level, digits),
  });
}
