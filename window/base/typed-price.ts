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

/**
 * A figure that counts with every key, so that "4,750" can't be asked about: 4.75 counted a key earlier. Where its kind
 * has fewer than three decimals these are thousands, as the window writes them.
 */
export function figureWhileTyped(text: string, decimals = 3): number {
  if (decimals < 3 && /^[1-9]\d{0,2}([.,]\d{3})+$/.test(text)) return Number(text.replace(/[.,]/g, ""));
  return typedPrice(text, 3) ?? Number(text.replace(",", "."));
}
