/*
 * Adds two filled triangles, dashed-off spans and leg ratios to what `pattern` makes of five
 * points. The triangles share the third point, B.
 */
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import type { Kind } from "./kind.ts";
import { line, middle, polygon } from "./parts/paths.ts";
import { pattern } from "./parts/pattern.ts";
import type { Label, Spot } from "./parts/picture.ts";

export const xabcd: Kind = {
  name: () => t("Pola XABCD"),
  hint: () => t("Klik lima titik berurutan: X, A, B, C, D."),
  icon: "M3 18L7 5l5 9 5-7 4 12-9-5z",
  spans: true,
  picture(view) {
    const { at, points, geo } = view;
    const { paths, labels, grips } = pattern(view, ["X", "A", "B", "C", "D"]);
    const leg = (from: number, to: number) => Math.abs(points[to].p - points[from].p);
    // A leg without height gives no label, since the ratio would divide by zero.
    const ratio = (place: Spot, length: number, of: number, name = ""): Label[] =>
      of === 0
        ? []
        : [{ ...place, text: name + formatNumber(length / of, 3), anchor: name ? undefined : "middle", look: "ink" }];
    // Span i joins point i to i + 2, and its label compares the two legs between them. With X 100,
    // A 200 and B 150, span 0 reads 50 / 100, thus 0.5.
    const spans = [0, 1, 2];
    return {
      paths: [
        { look: "band", d: polygon(at.slice(0, 3)) + polygon(at.slice(2)) },
        { look: "guide", d: spans.map((i) => line(geo, at[i], at[i + 2])).join("") },
        ...paths,
      ],
      labels: [
        ...labels,
        ...spans.flatMap((i) => ratio(middle(at[i], at[i + 2]), leg(i + 1, i + 2), leg(i, i + 1))),
        ...ratio({ x: at[4].x + 8, y: at[4].y + 4 }, leg(1, 4), leg(0, 1), "AD/XA "),
      ],
      grips,
    };
  },
};
