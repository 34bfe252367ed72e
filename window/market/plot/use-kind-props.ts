import { useMemo } from "react";
import { steadyBoxSize } from "../../base/chart/kinds/box-size.ts";
import { isPriceChartKind } from "../../base/chart/kinds/chart-kinds.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { baselineLayer } from "../../base/chart/marks/baseline-handle.tsx";
import { timeframeBarEnd } from "../../base/chart/resample.ts";
import { barSeconds } from "../../base/chart/timeframes.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { baseShareOf, chartKindOf, kindOptionsOf } from "../symbol-prefs.ts";
import type { PlotProps } from "./plot-props.ts";

/** One for all who ask, so that the studies are computed on the very bars that the chart draws. */
const automaticBox = steadyBoxSize();

/** The box of a kind that is built from the price, where the user has set none. */
export function useAutomaticBox(wanted = true): number | undefined {
  const { digits } = useMarket();
  const { liveCandles, candleSymbol, candlePlan } = useMarketCandles();
  const of = `${candleSymbol} ${candlePlan.id} ${digits}`;
  return useMemo(() => (wanted ? automaticBox(of, liveCandles, digits) : undefined), [wanted, of, liveCandles, digits]);
}

/** How the candles become bars. */
export function useKindProps(): PlotProps {
  const { symbol } = useMarket();
  const { candlePlan: plan } = useMarketCandles();
  const kind = chartKindOf(symbol).use();
  const { box: chosen, lines, reversal } = kindOptionsOf(symbol).use();
  const automatic = useAutomaticBox(isPriceChartKind(kind) && !chosen);
  const box = isPriceChartKind(kind) ? (chosen ?? automatic) : undefined;
  const brick = useMemo(
    () => (isPriceChartKind(kind) && box ? { kind, box, lines, reversal } : null),
    [kind, box, lines, reversal],
  );
  const barEnd = useMemo(() => (plan.unit === "T" ? null : (start: number) => timeframeBarEnd(plan, start)), [plan]);
  return {
    kind,
    brick,
    box,
    barEnd,
    spacingSec: barSeconds(plan),
    baseline: baseShareOf(symbol).use(),
  };
}

export function useBaselineLayer(): ChartLayer {
  const { symbol } = useMarket();
  const kind = chartKindOf(symbol).use();
  const share = baseShareOf(symbol);
  const baseline = share.use();
  return kind === "baseline" ? baselineLayer({ baseline, onBaseline: share.set }) : { id: "baseline" };
}
