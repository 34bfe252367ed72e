/*
 * Measures the price change, percentage and bars between two points, and shows them on a plate
 * above the band, or below it when the legend is in the way.
 */
import { t } from "../../../shared/i18n/t.ts";
import { formatNumber } from "../../base/format.ts";
import type { Kind } from "./kind.ts";
import { line, middle, polygon, rectangle } from "./parts/paths.ts";
import { signOf } from "./parts/position.ts";

/** The chart's legend stands over the plot's top. */
const LEGEND_H = 24;

/** A measurement; it is never stored. */
export const ruler: Kind = {
  name: () => t("Penggaris"),
  hint: () => t("Tarik di chart untuk mengukur jarak harga, persen dan jumlah candle. Ukuran tidak disimpan."),
  icon: "M3 16L16 3l5 5L8 21zM7 12l2 2M10 9l2 2M13 6l2 2",
  picture({ at: [a, b], points: [from, to], geo }) {
    const distance = to.p - from.p;
    const [sign, size] = [signOf(distance), Math.abs(distance)];
    // Counts by bar index, not by time, so gaps without candles add nothing.
    const bars = Math.abs(Math.round(geo.indexOfTime(to.t) - geo.indexOfTime(from.t)));
    // The percentage is of the first price: 200 to 190 is 10 / 200, thus 5%.
    const change = `${sign}${formatNumber(size, geo.digits)} (${sign}${formatNumber((size / from.p) * 100)}%)`;
    const text = `${change} · ${t("{n} candle", { n: bars })}`;

    const width = text.length * 6.4 + 16;
    const x = Math.min(geo.plotW - width - 4, Math.max(4, middle(a, b).x - width / 2));
    const [high, low] = [Math.min(a.y, b.y), Math.max(a.y, b.y)];
    // y grows downward, so `high` is the smaller one. With `geo.top` 0 and `high` 40, 12 is less
    // than 24 and the plate goes under `low`.
    const y = high - 28 >= geo.top + LEGEND_H ? high - 28 : Math.min(low + 6, geo.top + geo.plotH - 26);
    return {
      paths: [
        { look: "band", d: polygon([a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }]) },
        { look: "guide", d: line(geo, a, b) },
        { look: "plate", d: rectangle(x, y, width, 22, 4) },
      ],
      labels: [{ x: x + width / 2, y: y + 15, text, anchor: "middle", look: "plain" }],
    };
  },
};
