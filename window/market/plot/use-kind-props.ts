import { useMemo } from "react";
import { defaultBoxSize } from "../../chart/kinds/box-size.ts";
import { isPriceChartKind } from "../../chart/kinds/chart-kinds.ts";
import { timeframeBarEnd } from "../../chart/resample.ts";
import { barSeconds } from "../../chart/timeframes.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { baseShareOf, chartKindOf, kindOptionsOf } from "../symbol-prefs.ts";
import type { PlotProps } from "./plot-props.ts";

/** How the candles become bars. */
export function useKindProps(): PlotProps {
  const { symbol, digits } = useMarket();
  const { liveCandles, candlePlan: plan } = useMarketCandles();
  const kind = chartKindOf(symbol).use();
  const { box: chosen, lines, reversal } = kindOptionsOf(symbol).use();
  const box = useMemo(
    () => (isPriceChartKind(kind) ? (chosen ?? defaultBoxSize(liveCandles, digits)) : undefined),
    [kind, chosen, liveCandles, digits],
  );
  const brick = useMemo(
    () => (isPriceChartKind(kind) && box ? { kind, box, lines, reversal } : null),
    [kind, box, lines, reversal],
  );
  const barEnd = useMemo(() => (plan.unit === "T" ? null : (start: number) => timeframeBarEnd(plan, start)), [plan]);
  const share = baseShareOf(symbol);
  return {
    kind,
    brick,
    box,
    barEnd,
    spacingSec: barSeconds(plan),
    baseline: share.use(),
    onBaseline: share.set,
  };
}
