/*
 * Describes a single glyph in a ring, centred on its point and falling back to the first of
 * DRAWING_GLYPHS without a text.
 */
import { t } from "../../../shared/i18n/t.ts";
import { DRAWING_GLYPHS } from "../prefs.ts";
import type { Kind } from "./kind.ts";
import { disc, withinX, withinY } from "./parts/paths.ts";
import { grabsPoint } from "./parts/plate.ts";

export const icon: Kind = {
  name: () => t("Ikon"),
  hint: () => t("Klik di chart untuk menaruh ikon yang dipilih."),
  icon: "M6 21V4M6 5h12l-3 4 3 4H6",
  picture({ at: [at], geo, text }) {
    // The margin of 20 px lets the ring, 14 px in radius, slide out sideways before it vanishes.
    if (!withinX(geo, at.x, 20) || !withinY(geo, at.y)) return null;
    return {
      paths: [{ look: "ring", d: disc(at, 14) }],
      labels: [{ ...at, text: text ?? DRAWING_GLYPHS[0], anchor: "middle", look: "glyph" }],
    };
  },
  grabs: grabsPoint,
};
