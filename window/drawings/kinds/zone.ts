/*
 * Draws a box between two corners through `area`, labelled inside its top right corner with its
 * text or else its price range.
 */
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import type { Kind } from "./kind.ts";
import { area } from "./parts/area.ts";

export const zone: Kind = {
  name: () => t("Zona"),
  hint: () =>
    t(
      "Tarik di chart dari satu sudut zona ke sudut seberangnya (atau klik dua kali: sudut pertama, lalu sudut kedua).",
    ),
  icon: "M3 7.5h18M3 16.5h18M5 14l3-4M10.5 14l3-4M16 14l3-4",
  picture(view) {
    const { points, geo, text } = view;
    // Sorted as numbers, so the lower price comes first whichever way the zone was dragged.
    const prices = points.map(({ p }) => p).sort((a, b) => a - b);
    const label = text ?? prices.map((price) => formatNumber(price, geo.digits)).join(" – ");
    // The label stays in the plot when the zone reaches past its right or upper edge.
    return area(view, label, ({ right, top }) => ({
      x: Math.min(right, geo.plotW) - 6,
      y: Math.max(top, geo.top) + 13,
      anchor: "end",
      stack: "right",
    }));
  },
};
