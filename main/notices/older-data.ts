/*
 * Builds the warning for orders that MT5 holds but the ZUV data has no record of, and hands it to
 * the shared helper together with the account and the route to open. The text is made in a
 * callback, so the account's note name is looked up when the question is built, not when the
 * notice is asked for.
 */
import type { UnknownDeskOrders } from "../../core/desks/older-copy.ts";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { t } from "../../shared/i18n/t.ts";
import type { Shell } from "../shell.ts";
import { tellAndLead } from "./cut-grid.ts";
import { figure } from "./notifier.ts";

function question({ held }: UnknownDeskOrders, whose: string | undefined): MessageBox {
  const listed = held.map(({ ticket, symbol, type, volume, comment }) =>
    [`${type.replaceAll("_", " ")} ${figure(volume, 8)} ${symbol}`, `#${ticket}`, comment].join(" · "),
  );
  // With nothing held the middle entry is false, and the filter before the join drops it, so no
  // heading stands without its list and no blank paragraph is left.
  const detail = [
    t(
      "Di MT5 ada order dari Pantau atau Tim Trading AI yang tidak tercatat di data ZUV. Ini terjadi bila salinan lama folder data dikembalikan.",
    ),
    listed.length > 0 &&
      [t("Ini tidak dijaga lagi oleh Pantau dan Tim Trading AI, jadi jaga sendiri:"), ...listed].join("\n"),
    t(
      "ZUV menjeda order AI dan order bersyarat di semua akun, supaya yang sudah terkirim tidak terkirim lagi. Periksa dulu mode, batas risiko, serta alert, jadwal, pantauan, dan order bersyarat yang masih aktif, lalu lanjutkan di Pengaturan > AI.",
    ),
  ];
  return {
    kind: "warning",
    message: t("Data ZUV lebih lama daripada order di MT5") + (whose ? ` (${whose})` : ""),
    detail: detail.filter(Boolean).join("\n\n"),
    buttons: [t("Lihat posisi"), t("Mengerti")],
  };
}

/** Its first button leads to the positions that nobody looks after. */
export function tellOlderData(shell: Shell, unknown: UnknownDeskOrders): Promise<void> {
  const { account } = unknown;
  // The runtime is asserted, not checked: it must exist by the time this callback runs.
  const ask = () => question(unknown, shell.services.runtime!.book.noteName(account));
  return tellAndLead(shell, account, ask, "ringkasan:posisi");
}
