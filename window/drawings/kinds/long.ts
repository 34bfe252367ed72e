/*
 * Describes a long position: `position` supplies all but the name and icon, and counts gains
 * upwards.
 */
import { t } from "../../../shared/i18n/t.ts";
import { box } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { position } from "./parts/position.ts";

export const long: Kind = {
  name: () => t("Posisi long"),
  icon: `${box(4, 4, 16, 16)}M4 15h16M12 12.5V7M9.5 9.5L12 7l2.5 2.5`,
  ...position("Long"),
};
