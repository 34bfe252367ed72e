/*
 * Shows the price at one point on a plate beside it, joined by a hairline. `noteShows` decides
 * first whether there is a picture at all.
 */
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import { box, circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { through } from "./parts/paths.ts";
import { grabsPoint, noteShows, plate } from "./parts/plate.ts";

export const pnote: Kind = {
  name: () => t("Catatan harga"),
  hint: () => t("Klik di chart: harga di titik itu ditampilkan sebagai label."),
  icon: `${box(8, 4.5, 13, 8.5)}M11.5 8.7h6M9 13l-3 4${circle(5, 18.5, 1.5)}`,
  picture(view) {
    if (!noteShows(view)) return null;
    const {
      at: [{ x, y }],
      points,
      geo,
      text,
    } = view;
    // `filter` drops a missing text, which would otherwise leave a trailing space after the price.
    const label = [formatNumber(points[0].p, geo.digits), text].filter(Boolean).join(" ");
    const picture = plate({ x, y }, { x: x + 22, y: y - 44 }, label, 6.8);
    // Paths are painted in order, so the hairline goes in front of the list to lie under the
    // plate.
    picture.paths.unshift({
      look: "hairline",
      d: through([
        { x, y },
        { x: x + 24, y: y - 24 },
      ]),
    });
    return picture;
  },
  grabs: grabsPoint,
};
