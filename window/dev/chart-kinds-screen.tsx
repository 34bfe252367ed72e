/*
 * Lays out a grid of charts over one shared list of 900 candles. One maker gives a chart for each
 * entry of CHART_KINDS, the other a chart for each study type it names, and the scenario decides
 * which list is rendered. Titles serve as React keys, so they must differ within a list.
 */
import { CandleChart } from "../base/chart/candle-chart.tsx";
import { defaultBoxSize } from "../base/chart/kinds/box-size.ts";
import { CHART_KINDS, isPriceChartKind } from "../base/chart/kinds/chart-kinds.ts";
import { buildPriceChart } from "../base/chart/kinds/price-chart.ts";
import type { CandleChartProps } from "../base/chart/props.ts";
import { BAR_SECONDS, madeUpCandles, madeUpStudy } from "./chart-data.ts";
import { scene } from "./fake-api.ts";

const CANDLES = madeUpCandles(900);
const BOX = defaultBoxSize(CANDLES, 2);
const PLAIN = { digits: 2, bid: CANDLES[CANDLES.length - 1].close, height: 300, look: { legend: { ohlc: false } } };

/**
 * Price charts are built from all 900 candles and cut afterwards, to the last 8 for pnf and 45 for
 * the others; the later spread then replaces the plain candles set first.
 */
const kinds = (): CandleChartProps[] =>
  CHART_KINDS.map(({ id, label }) => ({
    ...{ ...PLAIN, title: label, kind: id, candles: CANDLES.slice(-45) },
    ...(isPriceChartKind(id) && {
      candles: buildPriceChart(id, CANDLES, { box: BOX }).slice(id === "pnf" ? -8 : -45),
      box: BOX,
      spacingSec: BAR_SECONDS,
    }),
  }));

/** Between them, these studies use every kind of plot. */
const plots = (): CandleChartProps[] =>
  "bb ichimoku sar supertrend macd squeeze ms ob pivots vp sessions drawcheck".split(" ").map((type) => {
    const study = madeUpStudy(type, CANDLES);
    // Two labels, 15 above the highs of candles 880 and 840, with colours 0 and 1 from their place
    // in the list; bb alone carries them.
    const labels = [880, 840].map((i, color) => ({ i, v: CANDLES[i].high + 15, text: "Label", color }));
    return {
      ...PLAIN,
      title: type,
      candles: CANDLES,
      studies: [type === "bb" ? { ...study, extra: { labels } } : study],
    };
  });

/** Every kind of chart side by side; with the scenario "plots", every kind of a study's plot. */
export function ChartKindsScreen() {
  return (
    <div style={{ display: "grid", gridTemplateColumns: "repeat(auto-fill, minmax(620px, 1fr))", gap: 8 }}>
      {(scene("plots") ? plots() : kinds()).map((props) => (
        <CandleChart key={props.title} {...props} />
      ))}
    </div>
  );
}
