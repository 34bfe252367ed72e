import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import { formatNumber } from "../../base/format.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { setNote } from "../messages.ts";

/** The menu entry that copies a price as a terminal reads it: with a point, and nothing between the thousands. */
export function copyPriceItem(value: number, digits: number): MenuItem {
  const price = formatNumber(value, digits);
  const copy = () =>
    windowApi.copyText(value.toFixed(digits)).then(
      () => setNote(t("Harga {price} disalin.", { price })),
      () => setNote(t("Harga tidak bisa disalin.")),
    );
  return { label: t("Salin harga {price}", { price }), icon: "copy", run: () => void copy() };
}
