import { useEffect } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { secondsOfTime } from "../../base/chart/candle-time.ts";
import { KINDS } from "../../drawings/kinds/index.ts";
import { useShown } from "../../drawings/layer/use-drawings-layer.tsx";
import type { ChartDrawings } from "../../drawings/store/chart-drawings.ts";
import { useMarket, useMarketCandles } from "../context.tsx";

/** A drawing that would need more bars than this is placed by the symbol's calendar. */
const MOST_BARS = 10_000;
/** Most markets are open on five days of seven. */
const OPEN_SHARE = 5 / 7;

/** Whether a drawing that can be seen needs bars before the oldest: all of them, or none if those would be too many. */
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
    return spans === true && seen && missing > 0 && bars + missing <= MOST_BARS;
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
