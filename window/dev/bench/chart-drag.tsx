import { CandleChart } from "../../chart/candle-chart.tsx";
import { secondsOfTime } from "../../chart/candle-time.ts";
import type { ChartGeometry } from "../../chart/geometry.ts";
import { CANDLES, LINES, STUDIES } from "./long-history.ts";
import { mount } from "./mount.ts";

/** Forty trend lines, ever further back. */
const DRAWINGS = Array.from({ length: 40 }, (_, k) =>
  [CANDLES.length - 30 - k * k * 5, CANDLES.length - 1 - k * k * 4].map((i) => ({
    t: secondsOfTime(CANDLES[i].time),
    p: CANDLES[i].close,
  })),
);

const drawings = (geo: ChartGeometry) => (
  <g clipPath={`url(#${geo.clipId})`} stroke="var(--draw-0)">
    {DRAWINGS.map(([a, b]) => (
      <line
        key={a.t}
        x1={geo.x(geo.indexOfTime(a.t))}
        y1={geo.y(a.p)}
        x2={geo.x(geo.indexOfTime(b.t))}
        y2={geo.y(b.p)}
      />
    ))}
  </g>
);

mount(
  <CandleChart
    title="XAUUSD M15"
    digits={2}
    candles={CANDLES}
    bid={CANDLES[CANDLES.length - 1].close}
    studies={STUDIES}
    lines={LINES}
    onLineMove={() => {}}
    overlay={drawings}
  />,
);
