import { t } from "../../shared/i18n/t.ts";
import { lotText } from "../base/format.ts";
import type { SlipPreview } from "./preview.ts";

/** What others have changed of the position that a yes closes. `isMissed`: a press came before the slip could show it. */
export function resizedText({ resized, volume = 0 }: SlipPreview, isMissed: boolean): string {
  const texts = isMissed ? [t("Belum ada yang ditutup: posisinya berubah tepat sebelum Anda menekan.")] : [];
  if (resized) {
    const [from, to] = [lotText(resized.from), lotText(resized.to)];
    texts.push(
      t("Posisi ini sementara itu sudah diubah di tempat lain: {from} → {to} lot.", { from, to }),
      // What is gone may be the very part that was meant.
      volume < resized.to
        ? t("Tombol di bawah menutup {volume} lot lagi.", { volume: lotText(volume) })
        : t("Tombol di bawah menutup semuanya."),
    );
  }
  return texts.join(" ");
}
