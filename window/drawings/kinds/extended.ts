/*
 * Draws the shared straight line through two points, with infinite bounds on both sides so that it
 * runs on past each of them.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { dragHint, straight } from "./parts/straight.ts";

export const extended: Kind = {
  name: () => t("Garis memanjang"),
  hint: () => `${dragHint()} ${t("Garis berlanjut ke dua arah.")}`,
  icon: `M2.5 21.5L7 17M10 14l4-4M17 7l4.5-4.5${circle(8.5, 15.5, 2)}${circle(15.5, 8.5, 2)}`,
  reach: "anywhere",
  spans: true,
  picture: (view) => straight(view, -Infinity, Infinity),
};
