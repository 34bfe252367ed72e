/*
 * Draws a band between two parallel edges with a guide halfway, from two points on one edge and a
 * third on the other.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { Kind } from "./kind.ts";
import { line, polygon } from "./parts/paths.ts";

export const channel: Kind = {
  name: () => t("Kanal paralel"),
  hint: () => t("Tarik sisi pertama kanal, lalu klik sekali lagi untuk menaruh sisi sejajarnya."),
  icon: "M3 13L17 4M7 20l14-9M7.5 15l1.5-1M11.3 12.5l1.5-1M15 10l1.5-1",
  reach: "column",
  spans: true,
  picture({ at, geo }) {
    // The offset is how far c lies below the first edge at its own x. With a (0, 100), b (100, 50)
    // and c (50, 115) the edge is at 75 there, so it is 40. An upright edge would divide by zero
    // and is measured from a.
    const [a, b, c] = at;
    // In pixels, so that the second edge is parallel and meets its point on a logarithmic scale too.
    const offset = c.y - (a.x === b.x ? a.y : a.y + ((b.y - a.y) * (c.x - a.x)) / (b.x - a.x));
    const shifted = (share: number) => [a, b].map(({ x, y }) => ({ x, y: y + offset * share }));
    const [[farA, farB], [midA, midB]] = [shifted(1), shifted(0.5)];
    return {
      paths: [
        { look: "band", d: polygon([a, b, farB, farA]) },
        { look: "guide", d: line(geo, midA, midB) },
        { look: "line", d: line(geo, a, b) + line(geo, farA, farB) },
      ],
      grips: at,
    };
  },
};
