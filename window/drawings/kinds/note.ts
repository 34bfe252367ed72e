import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { grabsPoint, noteShows, plate } from "./parts/plate.ts";

export const note: Kind = {
  name: () => t("Catatan"),
  hint: () => t("Klik di chart, lalu tulis catatannya."),
  icon: "M6 7.5V5h12v2.5M12 5v14M9.5 19h5",
  picture(view) {
    if (!noteShows(view)) return null;
    const {
      at: [{ x, y }],
      geo,
      set,
    } = view;
    const text = view.text ?? "";
    if (!set) return plate({ x, y }, { x: x + 8, y: y - 11 }, text, 6.6);
    // The name of a swing stands clear of its candle: a low's (HL, LL) on the side of lower prices.
    const inverted = geo.priceOfY(y + 1) > geo.priceOfY(y);
    return { paths: [], labels: [{ x, y: text.endsWith("L") !== inverted ? y + 13 : y - 6, text, anchor: "middle" }] };
  },
  grabs: grabsPoint,
};
