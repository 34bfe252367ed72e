/*
 * Draws a freehand stroke as one line through all its points, in the order they were recorded.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { through } from "./parts/paths.ts";

export const brush: Kind = {
  name: () => t("Kuas"),
  hint: () => t("Tahan dan gambar bebas di chart."),
  icon: "M3.5 16c3-6 6-10 7.5-9s-3.5 9-1.5 10 4.5-6 6.5-5-.5 5 1 5.5 2.5-1 3.5-2.5",
  picture: ({ at }) => ({ paths: [{ look: "line", d: through(at) }] }),
};
