/*
 * Describes a horizontal line running from its one point to the plot's right edge, with presses
 * left of that point refused beyond GRAB_PX.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { GRAB_PX, level } from "./parts/level.ts";

export const hray: Kind = {
  name: () => t("Ray horizontal"),
  hint: () => t("Klik di chart: garis horizontal mulai dari titik itu ke kanan."),
  icon: `M8 12h13${circle(6, 12, 2)}`,
  keys: "Alt+J",
  reach: "anywhere",
  picture(view) {
    const picture = level(view, Math.max(view.at[0].x, 0));
    // The grip keeps the point's true place, even where the line's start was moved to 0.
    return picture && { ...picture, grips: view.at };
  },
  grabs: (at, press) => Math.abs(press.y - at.y) <= GRAB_PX && press.x >= at.x - GRAB_PX,
};
