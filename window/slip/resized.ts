import { t } from "../../shared/i18n/t.ts";
import { lotText } from "../base/format.ts";
import { listText } from "./figures.ts";
import type { SlipPreview } from "./preview.ts";

/** What others have changed of the position that a yes closes. `isMissed`: a press came before the slip could show it. */
export function resizedText(
  { resized = [], volume = 0, tickets, only_profit }: SlipPreview,
  isMissed: boolean,
): string {
  const texts = isMissed ? [t("Belum ada yang ditutup: posisinya berubah tepat sebelum Anda menekan.")] : [];
  if (resized.length > 0 && tickets) {
    const changes = resized.map(({ ticket, from, to }) => `#${ticket} ${lotText(from)} → ${lotText(to)} lot`);
    texts.push(t("Sementara itu sudah diubah di tempat lain: {changes}.", { changes: listText(changes) }));
    if (!only_profit) texts.push(t("Tombol di bawah menutup semuanya."));
  } else if (resized.length > 0) {
    const [{ from, to }] = resized;
    texts.push(
      t("Posisi ini sementara itu sudah diubah di tempat lain: {from} → {to} lot.", {
        from: lotText(from),
        to: lotText(to),
      }),
      // What is gone may be the very part that was meant.
      volume < to
        ? t("Tombol di bawah menutup {volume} lot lagi.", { volume: lotText(volume) })
        : t("Tombol di bawah menutup semuanya."),
    );
  }
  return texts.join(" ");
}
