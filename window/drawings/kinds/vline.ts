/*
 * Draws a line at one time over the full height, with its text at the right of its top. Nothing is
 * drawn once x has left the plot.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { GRAB_PX } from "./parts/level.ts";
import { through, withinX } from "./parts/paths.ts";

export const vline: Kind = {
  name: () => t("Garis vertikal"),
  hint: () => t("Klik di chart untuk menaruh garis vertikal pada waktu itu."),
  icon: `M12 3v7M12 14v7${circle(12, 12, 2)}`,
  keys: "Alt+V",
  reach: "column",
  picture({ at: [{ x }], geo, text }) {
    if (!withinX(geo, x, 1)) return null;
    const d = through([
      { x, y: 0 },
      { x, y: geo.top + geo.plotH },
    ]);
    return { paths: [{ look: "line", d }], labels: text ? [{ x: x + 6, y: geo.top + 14, text }] : [] };
  },
  // Only x counts, so the line can be grabbed at any height, within `GRAB_PX` on either side.
  grabs: (at, press) => Math.abs(press.x - at.x) <= GRAB_PX,
  anchor: ({ x }, { top }) => ({ x, y: top + 16 }),
};
