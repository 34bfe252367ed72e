/*
 * Draws a box between two corners through `area`. The label sits above the top edge, but is held
 * inside the plot: with `top` at `geo.top + 5`, y is `geo.top + 10`.
 */
import { t } from "../../../shared/i18n/t.ts";
import { box } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { area } from "./parts/area.ts";

export const rect: Kind = {
  name: () => t("Persegi"),
  hint: () => t("Tarik di chart dari satu sudut ke sudut seberangnya (atau klik dua kali)."),
  icon: box(4, 6, 16, 12),
  keys: "Alt+Shift+R",
  picture: (view) =>
    area(view, view.text, ({ left, top }) => ({
      x: Math.min(Math.max(left, 0) + 2, view.geo.plotW - 52),
      y: Math.max(top, view.geo.top + 14) - 4,
      stack: "box",
    })),
};
