/*
 * Adds a name and icon to what `position` supplies; being spread last, `position` wins over equal
 * keys.
 */
import { t } from "../../../shared/i18n/t.ts";
import { box } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { position } from "./parts/position.ts";

export const short: Kind = {
  name: () => t("Posisi short"),
  icon: `${box(4, 4, 16, 16)}M4 9h16M12 11.5V17M9.5 14.5L12 17l2.5-2.5`,
  ...position("Short"),
};
