import { memo, useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import type { Candle } from "../../core/studies/records.ts";
import { CandleChart } from "../base/chart/candle-chart.tsx";
import type { PriceChartKindId } from "../base/chart/kinds/chart-kinds.ts";
import type { PriceChartOptions } from "../base/chart/kinds/price-bar.ts";
import { livePriceChart } from "../base/chart/kinds/price-chart.ts";
import type { CandleChartProps } from "../base/chart/props.ts";
import type { StudyView } from "../base/chart/study-view.ts";
import { countRender } from "../base/count-render.ts";
import { followBid, lastIsOver } from "./forming-candle.ts";
import { useLiveQuote } from "./quote-store.ts";
import { useThrottledCandles } from "./throttle.ts";

/** The candle moves with every quote; the studies on it follow at most this often. */
const STUDIES_EVERY_MS = 250;

interface LiveChartProps extends Omit<CandleChartProps, "bid" | "studies"> {
  /** The symbol as the screen names it to its `QuoteFeed`. */
  quoteKey: string;
  /** The broker's name of the symbol that `candles` belong to. */
  candleSymbol: string | undefined;
  /** For a chart kind that is built from the price; `candles` are still the broker's. */
  brick?: (PriceChartOptions & { kind: PriceChartKindId }) | null;
  viewsOf?: (series: readonly Candle[]) => readonly StudyView[];
  askLine?: boolean;
  /** Called once for each candle, when a price comes after its end: there is a new candle to ask for. */
  onNewCandle?: () => void;
}

/** The chart with the live price in it. A quote draws this again, and nothing around it. */
export const LiveChart = memo(function LiveChart(props: LiveChartProps) {
  const { quoteKey, candleSymbol, candles, brick, viewsOf, askLine, onNewCandle, look: given, ...rest } = props;
  countRender("chart");

  // After a change of symbol the new quote may come first, and must not move the old symbol's candles.
  const newest = useLiveQuote(quoteKey);
  const quote = newest?.symbol === candleSymbol ? newest : null;
  const live = useMemo(() => followBid(candles), [candles])(quote?.bid);

  const { serverOffsetMs, barEnd } = rest;
  const toldOf = useRef<string>(undefined);
  const askForNext = useEffectEvent(() => {
    if (!barEnd || typeof serverOffsetMs !== "number" || toldOf.current === candles.at(-1)?.time) return;
    if (!lastIsOver(candles, (Date.now() + serverOffsetMs) / 1000, barEnd)) return;
    toldOf.current = candles.at(-1)?.time;
    onNewCandle?.();
  });
  useEffect(() => {
    if (quote) askForNext();
  }, [quote]);

  const [build] = useState(livePriceChart);
  const { kind, box, lines, reversal } = brick ?? {};
  const series = useMemo(
    () => (kind && box ? build(kind, live, { box, lines, reversal }) : live),
    [build, live, kind, box, lines, reversal],
  );

  const throttled = useThrottledCandles(series, STUDIES_EVERY_MS);
  const studies = useMemo(() => viewsOf?.(throttled), [viewsOf, throttled]);
  const ask = askLine ? quote?.ask : undefined;
  const look = useMemo(() => (ask ? { ...given, ask } : given), [given, ask]);

  return <CandleChart {...rest} candles={series} bid={quote?.bid} look={look} studies={studies} />;
});
