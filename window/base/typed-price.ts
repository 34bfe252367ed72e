import { withDecimalSign } from "./format.ts";

/** A price as a field shows it: with the reader's decimal sign, and nothing between the thousands. */
export function priceText(price: number, digits: number): string {
  return price ? withDecimalSign(price.toFixed(digits)) : "";
}

/**
 * A price as people type it, with a decimal comma or point: 0 for an empty field, none for what can't be read. "2.350"
 * for a symbol with two decimals may mean thousands, and is not guessed at.
 */
export function typedPrice(text: string, digits: number): number | undefined {
  const typed = text.trim();
  if (typed === "") return 0;
  if (/^\d{1,3}(\.\d{3})+,\d+$/.test(typed)) return Number(typed.replaceAll(".", "").replace(",", "."));
  if (/^\d{1,3}(,\d{3})+\.\d+$/.test(typed)) return Number(typed.replaceAll(",", ""));
  const [, whole, decimals = ""] = /^(\d*)(?:[.,](\d+))?$/.exec(typed) ?? [];
  if (whole === undefined || (decimals.length === 3 && digits < 3 && whole && whole.length <= 3)) return undefined;
  return Number(`${whole}.${decimals || 0}`);
}
