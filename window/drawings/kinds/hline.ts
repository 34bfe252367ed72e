/*
 * Describes a horizontal line over the plot's full width: `level` draws it from x 0, and a press
 * takes it by height alone, within GRAB_PX either way.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { GRAB_PX, level } from "./parts/level.ts";

export const hline: Kind = {
  name: () => t("Garis horizontal"),
  hint: () => t("Klik di chart untuk menaruh garis horizontal."),
  icon: `M3 12h7M14 12h7${circle(12, 12, 2)}`,
  keys: "Alt+H",
  reach: "anywhere",
  picture: (view) => level(view, 0),
  grabs: (at, press) => Math.abs(press.y - at.y) <= GRAB_PX,
  anchor: ({ y }) => ({ x: 12, y }),
};
