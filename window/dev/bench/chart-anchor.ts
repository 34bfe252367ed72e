/*
 * Draws the candles, price lines and studies of ./long-history.ts with lightweight-charts alone,
 * as a measure to hold the app's own chart against. Candles come first, then the lines on them,
 * then the studies, and the view is set last, on the newest bars.
 */
import {
  CandlestickSeries,
  createChart,
  HistogramSeries,
  LineSeries,
  LineStyle,
  type UTCTimestamp,
} from "lightweight-charts";
import { secondsOfTime } from "../../base/chart/candle-time.ts";
import { ALERTS, CANDLES, LINES, STUDIES } from "./long-history.ts";
import { pageBox } from "./mount.ts";

/**
 * So small a spacing lets all 50,000 bars fit: they need just 50 pixels.
 */
const chart = createChart(pageBox(), {
  width: innerWidth,
  height: innerHeight,
  timeScale: { minBarSpacing: 0.001, timeVisible: true },
});
const times = CANDLES.map(({ time }) => secondsOfTime(time) as UTCTimestamp);

const prices = chart.addSeries(CandlestickSeries);
prices.setData(CANDLES.map(({ open, high, low, close }, i) => ({ time: times[i], open, high, low, close })));
for (const line of [...LINES, ...ALERTS]) {
  // Alerts have no `kind`, so they are dashed like the stops and targets.
  const lineStyle = "kind" in line && line.kind === "entry" ? LineStyle.Solid : LineStyle.Dashed;
  prices.createPriceLine({ price: line.price, title: line.label, lineStyle });
}

let panes = 0;
for (const study of STUDIES) {
  // Studies without a pane of their own are drawn over the candles, in pane 0.
  const pane = study.pane ? ++panes : 0;
  for (const { kind, values } of study.plots.filter(({ show }) => show)) {
    const quiet = { priceLineVisible: false, lastValueVisible: false };
    const series =
      kind === "hist"
        ? chart.addSeries(HistogramSeries, quiet, pane)
        : chart.addSeries(LineSeries, { ...quiet, lineWidth: 1, crosshairMarkerVisible: false }, pane);
    // Empty values are left out, while the index still finds the right time for the others.
    series.setData(values.flatMap((value, i) => (value === null ? [] : [{ time: times[i], value }])));
  }
}
// The candles get three shares of the height and each study pane one.
for (const [k, pane] of chart.panes().entries()) pane.setStretchFactor(k === 0 ? 3 : 1);

// As the chart starts.
chart.timeScale().setVisibleLogicalRange({ from: CANDLES.length - 115, to: CANDLES.length + 4 });
