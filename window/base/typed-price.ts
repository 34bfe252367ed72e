import { t } from "../../shared/i18n/t.ts";
import { ungrouped, withDecimalSign } from "./format.ts";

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
