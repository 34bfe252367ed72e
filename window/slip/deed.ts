import type { Deed } from "../../shared/deed.ts";
import { t } from "../../shared/i18n/t.ts";

/** In simulation: "not sent" would read as if an order that is to be cancelled were gone. */
export function simulatedText(deed: Deed | undefined): string {
  if (deed === "cancel")
    return t("Mode simulasi: tidak ada yang sungguhan dibatalkan. Order tetap menunggu di broker.");
  if (deed === "change")
    return t("Mode simulasi: tidak ada yang sungguhan diubah. Di broker semua tetap seperti semula.");
  if (deed === "close") return t("Mode simulasi: posisi tidak sungguhan ditutup.");
  return t("Mode simulasi: broker hanya memvalidasi, tidak ada order yang dikirim.");
}
