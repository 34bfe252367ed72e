import { t } from "../../shared/i18n/t.ts";
import type { SlipPreview } from "./preview.ts";

/** What a yes does to what lies at the broker already. */
export type Deed = "cancel" | "change" | "close";

const DEEDS: Readonly<Record<string, Deed>> = {
  cancel: "cancel",
  grid_cancel: "cancel",
  bulk_cancel_pending: "cancel",
  modify: "change",
  modify_order: "change",
  auto: "change",
  grid_modify: "change",
  bulk_clear_sl: "change",
  bulk_clear_tp: "change",
  close: "close",
  close_many: "close",
  grid_close: "close",
  grid_close_all: "close",
};

/** Nothing for a new order. */
export const deedOf = ({ about }: Pick<SlipPreview, "about">): Deed | undefined => DEEDS[about.action];

/** In simulation: "not sent" would read as if an order that is to be cancelled were gone. */
export function simulatedText(deed: Deed | undefined): string {
  if (deed === "cancel")
    return t("Mode simulasi: tidak ada yang sungguhan dibatalkan. Order tetap menunggu di broker.");
  if (deed === "change")
    return t("Mode simulasi: tidak ada yang sungguhan diubah. Di broker semua tetap seperti semula.");
  if (deed === "close") return t("Mode simulasi: posisi tidak sungguhan ditutup.");
  return t("Mode simulasi: broker hanya memvalidasi, tidak ada order yang dikirim.");
}
