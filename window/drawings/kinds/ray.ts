/*
 * Draws a line from the first point through the second and onward, by giving `straight` an end of
 * Infinity.
 */
import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { dragHint, straight } from "./parts/straight.ts";

export const ray: Kind = {
  name: () => "Ray",
  hint: () => `${dragHint()} ${t("Garis berlanjut melewati titik kedua.")}`,
  icon: `M7 17l3.5-3.5M13.5 10.5L21 3${circle(5.5, 18.5, 2)}${circle(12, 12, 2)}`,
  reach: "anywhere",
  spans: true,
  picture: (view) => straight(view, 0, Infinity),
};
