import { t } from "../../shared/i18n/t.ts";
import { withDecimalSign } from "./format.ts";
import { typedNumber, ungrouped } from "./numbers.ts";

/** A price as a field shows it: with the reader's decimal sign, and nothing between the thousands. */
export function priceText(price: number, digits: number): string {
  return price ? withDecimalSign(price.toFixed(digits)) : "";
}

/** What to say of a figure that typedPrice and its like can't read. */
export const unreadableFigure = (): string =>
  t("Angka ini tidak terbaca. Tulis tanpa pemisah ribuan, misalnya 4823,15.");

/**
 * A price as people type it, with a decimal comma or point: 0 for an empty field, none for what can't be read. "2.350"
 * for a symbol with two decimals may mean thousands, and is not guessed at.
 */
export function typedPrice(text: string, digits: number): number | undefined {
  const typed = ungrouped(text.trim());
  if (typed === "") return 0;
  const [, whole, decimals = ""] = /^(\d*)(?:[.,](\d+))?$/.exec(typed) ?? [];
  if (whole === undefined || (decimals.length === 3 && digits < 3 && whole && whole.length <= 3)) return undefined;
  return Number(`${whole}.${decimals || 0}`);
}

/**
 * A figure that counts with every key. "4,750" may mean thousands where its kind has fewer than three decimals, and isn't
 * guessed at; a whole number can mean nothing else.
 */
export function figureWhileTyped(text: string, decimals = 3): number {
  const typed = text.trim();
  if (decimals < 3 && /^[1-9]\d{0,2}([.,]\d{3})+$/.test(typed))
    return decimals === 0 ? Number(typed.replace(/[.,]/g, "")) : Number.NaN;
  return typedPrice(typed, 3) ?? typedNumber(typed) ?? Number.NaN;
}
