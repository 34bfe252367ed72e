/*
 * Describes a seven-point pattern: `pattern` draws the path and names the shoulders and head, and
 * a dashed neckline is added here.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { line } from "./parts/paths.ts";
import { pattern } from "./parts/pattern.ts";

export const hs: Kind = {
  name: () => "Head and shoulders",
  hint: () => t("Klik tujuh titik berurutan: dasar, bahu kiri, leher, kepala, leher, bahu kanan, dasar."),
  icon: "M2.5 19l3-9 3 6L12 4.5 15.5 16l3-6 3 9",
  spans: true,
  picture(view) {
    const picture = pattern(view, ["", t("Bahu kiri"), "", t("Kepala"), "", t("Bahu kanan")]);
    // Points 2 and 4, counted from zero, are the two necks.
    picture.paths.unshift({ look: "guide", d: line(view.geo, view.at[2], view.at[4]) });
    return picture;
  },
};
