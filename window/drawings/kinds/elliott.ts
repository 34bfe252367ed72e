/*
 * Hands six points to the shared pattern drawing, with the labels 0 to 5 in the order of the
 * clicks.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { pattern } from "./parts/pattern.ts";

export const elliott: Kind = {
  name: () => t("Gelombang Elliott"),
  hint: () => t("Klik enam titik berurutan: awal (0), lalu gelombang 1 sampai 5."),
  icon: "M3 20l3.5-7 3 4 4.5-10 3 4.5L21 4",
  spans: true,
  picture: (view) => pattern(view, ["0", "1", "2", "3", "4", "5"]),
};
