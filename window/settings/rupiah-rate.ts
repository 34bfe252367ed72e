import { t } from "../../shared/i18n/t.ts";
import { isRupiahRate } from "../../shared/settings.ts";
import { typedNumber } from "../base/numbers.ts";

/** What a dollar costs in rupiah, as it was typed, 0 for none; or why it can't be that. */
export function typedRupiahRate(text: string): { rate: number; error?: undefined } | { error: string } {
  const field = t("Kurs rupiah per 1 USD");
  // A dollar costs thousands of rupiah: before three digits a point or comma only groups them.
  const rate = typedNumber(text.replace(/[.,](?=\d{3}(?!\d))/g, "")) ?? 0;
  if (Number.isNaN(rate)) return { error: t("{field}: isi dengan angka.", { field }) };
  // In speech it is "16,5".
  if (rate !== 0 && !isRupiahRate(rate)) return { error: t("{field}: tulis lengkap, misalnya 16500.", { field }) };
  return { rate };
}
