import { MAX_DRAWING_TEXT } from "../../shared/drawings.ts";
import { t } from "../../shared/i18n/t.ts";
import { tooLong } from "../base/widgets/limited-text.tsx";
import { offerTakeBack } from "../base/widgets/take-back.tsx";

/** What is kept of the text in a form that goes with its chart: it can no longer ask for a shorter one. */
export function leftText(typed: string): string {
  if (tooLong(typed, MAX_DRAWING_TEXT)) {
    const text = t("Teks di chart terlalu panjang: hanya {n} karakter pertama yang disimpan.", { n: MAX_DRAWING_TEXT });
    offerTakeBack({ text });
  }
  return typed.trim().slice(0, MAX_DRAWING_TEXT);
}
