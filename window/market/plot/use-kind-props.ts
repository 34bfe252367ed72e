import { useMemo } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import { steadyBoxSize } from "../../base/chart/kinds/box-size.ts";
import { isPriceChartKind, type PriceChartKindId } from "../../base/chart/kinds/chart-kinds.ts";
import type { PriceChartOptions } from "../../base/chart/kinds/price-bar.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { baselineLayer } from "../../base/chart/marks/baseline-handle.tsx";
import { timeframeBarEnd } from "../../base/chart/resample.ts";
import { barSeconds, type TimeframeInfo } from "../../base/chart/timeframes.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { baseShareOf, chartKindOf, kindOptionsOf } from "../symbol-prefs.ts";
import type { PlotProps } from "./plot-props.ts";

/** How a kind builds its bars from the price. */
export type Brick = PriceChartOptions & { kind: PriceChartKindId };

/** What a chart makes its bars from. */
interface ChartSource {
  /** As it was chosen. */
  symbol: string;
  digits: number;
  candles: readonly Candle[];
  /** The broker's name of the symbol that `candles` belong to. */
  candleSymbol: string | undefined;
  /** The timeframe of `candles`. */
  plan: TimeframeInfo;
}

function useActiveSource(): ChartSource {
  const { symbol, digits } = useMarket();
  const { liveCandles, candleSymbol, candlePlan } = useMarketCandles();
  return { symbol, digits, candles: liveCandles, candleSymbol, plan: candlePlan };
}

/** One for all who ask, so that the studies are computed on the very bars that the chart draws. */
const automaticBox = steadyBoxSize();

function useBoxOf({ digits, candles, candleSymbol, plan }: ChartSource, wanted: boolean): number | undefined {
  const of = `${candleSymbol} ${plan.id} ${digits}`;
  return useMemo(() => (wanted ? automaticBox(of, candles, digits) : undefined), [wanted, of, candles, digits]);
}

/** The box of a kind that is built from the price, where the user has set none. */
export const useAutomaticBox = (): number | undefined => useBoxOf(useActiveSource(), true);

/** How the candles of a chart become bars. */
export function useKindPropsOf(source: ChartSource) {
  const { symbol, plan } = source;
  const kind = chartKindOf(symbol).use();
  const { box: chosen, lines, reversal } = kindOptionsOf(symbol).use();
  const automatic = useBoxOf(source, isPriceChartKind(kind) && !chosen);
  const box = isPriceChartKind(kind) ? (chosen ?? automatic) : undefined;
  const brick = useMemo<Brick | null>(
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
  } satisfies PlotProps;
}

export const useKindProps = () => useKindPropsOf(useActiveSource());

export function useBaselineLayer(): ChartLayer {
  const { symbol } = useMarket();
  const kind = chartKindOf(symbol).use();
  const share = baseShareOf(symbol);
  const baseline = share.use();
  return kind === "baseline" ? baselineLayer({ baseline, onBaseline: share.set }) : { id: "baseline" };
}
