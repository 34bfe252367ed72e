import { ungrouped } from "../base/numbers.ts";

/**
 * With a decimal comma or point. Not a number for a blank field, and for whatever else is no plain figure: "10.000" may
 * mean ten thousand, and is not guessed at where figures have fewer than three decimals.
 */
export function typedFigure(text: string, digits: number): number {
  const typed = ungrouped(text.trim()).replace(",", ".").replace("−", "-");
  if (digits < 3 && /^[-+]?[1-9]\d{0,2}\.\d{3}$/.test(typed)) return Number.NaN;
  return /^[-+]?(\d+\.?\d*|\.\d+)$/.test(typed) ? Number(typed) : Number.NaN;
}
