/*
 * Describes a highlighter stroke: its points are joined into one path, with no grips and no check
 * against the plot.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { through } from "./parts/paths.ts";

export const marker: Kind = {
  name: () => t("Stabilo"),
  hint: () => t("Tahan dan sapukan untuk menyoroti bagian chart."),
  icon: "M8 12l8-8 4 4-8 8zM8 12l-2 4.5L7.5 18l4.5-2M3.5 20.5h17",
  picture: ({ at }) => ({ paths: [{ look: "highlight", d: through(at) }] }),
};
