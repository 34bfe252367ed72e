import { useEffect } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { DAY_SECONDS, secondsOfTime } from "../../base/chart/candle-time.ts";
import { KINDS } from "../../drawings/kinds/index.ts";
import { useShown } from "../../drawings/layer/use-drawings-layer.tsx";
import type { ChartDrawings } from "../../drawings/store/chart-drawings.ts";
import { useMarket, useMarketCandles } from "../context.tsx";

/** A drawing that would need more bars than this is drawn by what the chart has. */
const MOST_BARS = 10_000;
/** Most markets are open on five days of seven. */
const OPEN_SHARE = 5 / 7;
/** In seconds: with so many bars a chart has seen whether its market rests, and can place older times by that. */
const WEEK_OF_BARS = 5 * DAY_SECONDS;

/**
 * Whether a drawing that can be seen needs bars before the oldest. A line that begins too far back gets only a week of
 * them; a VWAP is nothing without all of its bars, so it gets all or none.
 */
export function wantsOlderBars(
  drawings: readonly ChartDrawing[],
  { bars, oldest, barSeconds }: { bars: number; oldest: number; barSeconds: number },
): boolean {
  return drawings.some(({ kind, points }) => {
    const { spans, reach } = KINDS[kind];
    const times = points.map(({ t }) => t);
    const [first, last] = [Math.min(...times), Math.max(...times)];
    const seen = last >= oldest || reach === "anywhere" || reach === "rightward";
    const missing = ((oldest - first) / barSeconds) * OPEN_SHARE;
    const most = reach !== "rightward" && bars * barSeconds <= WEEK_OF_BARS ? Infinity : MOST_BARS;
    return spans === true && seen && missing > 0 && bars + missing <= most;
  });
}

/** Loads the chart's history as far back as its drawings need it. */
export function useDrawnHistory(drawings: ChartDrawings): void {
  const { plan } = useMarket();
  const { liveCandles, candleSymbol, candlePlan, canLoadMore, needHistory } = useMarketCandles();
  const shown = useShown(drawings, plan.id);
  useEffect(() => {
    if (!canLoadMore || liveCandles.length === 0 || candleSymbol !== drawings.symbol || candlePlan.id !== plan.id)
      return;
    const oldest = secondsOfTime(liveCandles[0].time);
    if (wantsOlderBars(shown, { bars: liveCandles.length, oldest, barSeconds: plan.seconds })) needHistory();
  }, [drawings, shown, plan, liveCandles, candleSymbol, candlePlan, canLoadMore, needHistory]);
}
