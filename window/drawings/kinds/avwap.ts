import { t } from "../../../shared/i18n/t.ts";
import { circle } from "../../base/widgets/icons.tsx";
import type { Kind } from "./kind.ts";
import { GRAB_PX } from "./parts/level.ts";
import { disc, through } from "./parts/paths.ts";
import { typicalPrice, vwapFrom } from "./parts/vwap-sums.ts";

/** The line is smooth: zoomed far out, a vertex for every bar would be thousands that look like these. */
const LEAST_STEP_PX = 4;

export const avwap: Kind = {
  name: () => "Anchored VWAP",
  hint: () => t("Klik candle tempat VWAP mulai dihitung (tick volume). Garisnya berjalan sampai candle terbaru."),
  icon: `M7 15.5c3-4 4.5-4.5 7-4.5s4.5-1.5 7-5M11 20v-3M15.5 20v-5M20 20v-7${circle(5.5, 17.2, 2)}`,
  reach: "rightward",
  spans: true,
  picture({ points, geo, text }) {
    const { candles, plotW, slot } = geo;
    const newest = candles.length - 1;
    const anchor = geo.barAt(points[0].t);
    // If the anchor's candle isn't loaded, nothing is drawn: from a later one on it would be another price.
    if (anchor < 0 || anchor >= newest) return null;
    const vwap = vwapFrom(candles, anchor);
    const first = Math.max(anchor, Math.floor(geo.indexOfX(0)));
    const last = Math.min(newest, Math.ceil(geo.indexOfX(plotW)));
    if (first >= last) return null;

    const bars: number[] = [];
    for (let bar = first; bar < last; bar += Math.ceil(LEAST_STEP_PX / slot)) bars.push(bar);
    const course = [...bars, last].map((bar) => ({ x: geo.x(bar), y: geo.y(vwap(bar)) }));
    const start = { x: geo.x(anchor), y: geo.y(typicalPrice(candles[anchor])) };
    return {
      paths: [
        { look: "line", d: through(course) },
        { look: "dot", d: disc(start, 3) },
      ],
      labels: [{ x: plotW - 6, y: geo.y(vwap(last)) - 5, text: text ?? "AVWAP", anchor: "end" }],
      grips: [start],
    };
  },
  grabs: (at, press) => Math.abs(press.x - at.x) <= GRAB_PX,
};
