import { isFarLevel, isFarMove } from "../../shared/alert-kinds.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";
import { findStudy } from "../studies/definitions.ts";
import type { AlertSource } from "./records.ts";

interface SymbolPrice {
  symbol: string;
  price: number;
  digits: number;
}

/** What to ask before an alert waits for a level that the price may never come to; none for one that it may. */
export function farLevelText(level: number, { symbol, price, digits }: SymbolPrice): string | undefined {
  if (!isFarLevel(level, price)) return undefined;
  return t("{symbol} sekarang {is}, jauh dari {level}. Periksa simbolnya. Kalau memang benar, tekan sekali lagi.", {
    symbol,
    is: formatNumber(price, digits),
    level: formatNumber(level, digits),
  });
}

/** What to ask before an alert waits for a move that the price may never make; none for one that it may. */
export function farMoveText(distance: number, { symbol, price, digits }: SymbolPrice): string | undefined {
  if (!isFarMove(distance, price)) return undefined;
  return t(
    "Jarak {distance} besar sekali: {symbol} sekarang {is}. Isi jaraknya sebagai selisih harga, bukan pips. Kalau memang benar, tekan sekali lagi.",
    { distance: formatNumber(distance, digits), symbol, is: formatNumber(price, digits) },
  );
}

/**
 * Between which values a study moves, where `level` lies beyond them: an RSI of 150 would be waited for in vain. So would one of
 * 0.3, which was meant as 30%.
 */
export function missedRange(type: string, level: number): readonly [least: number, most: number] | undefined {
  const range = findStudy(type)?.range;
  if (!range) return undefined;
  const [least, most] = range;
  const isShare = most - least === 100 && level !== 0 && Math.abs(level) < 1;
  return isShare || level < least || level > most ? range : undefined;
}

/** What to ask before an alert waits for a value that its study doesn't come to; none for one that it may. */
export function farValueText(level: number, { type, name }: Pick<AlertSource, "type" | "name">): string | undefined {
  const range = missedRange(type, level);
  if (!range) return undefined;
  const [least, most] = range.map((value) => formatNumber(value, 0));
  return t("{name} bergerak antara {least} dan {most}. Periksa nilainya. Kalau memang benar, tekan sekali lagi.", {
    ...{ name, least, most },
  });
}
