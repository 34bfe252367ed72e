import { t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";

/** How many times the price, or what part of it, a level may be before it seems to be meant for another symbol. */
const FARTHEST = 2;

/** What part of the price a move may be before it seems to be typed in pips. */
const LARGEST_MOVE = 0.1;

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

/** What to ask before an alert waits for a move that the price may never make; none for one that it may. */
export function farMoveText(distance: number, { symbol, price, digits }: SymbolPrice): string | undefined {
  if (distance <= price * LARGEST_MOVE) return undefined;
  return t(
    "Jarak {distance} besar sekali: {symbol} sekarang {is}. Isi jaraknya sebagai selisih harga, bukan pips. Kalau memang benar, tekan sekali lagi.",
    { distance: formatNumber(distance, digits), symbol, is: formatNumber(price, digits) },
  );
}
