import { useMemo, useState } from "react";
import type { Candle } from "../../../core/studies/records.ts";
import { livePriceChart } from "../../base/chart/kinds/price-chart.ts";
import { useMarketCandles } from "../context.tsx";
import { type Brick, useKindProps } from "./use-kind-props.ts";

/** The bars that a chart draws: the candles, or what a kind builds from their prices. */
export function useBarsOf(candles: readonly Candle[], brick: Brick | null): readonly Candle[] {
  const [build] = useState(livePriceChart);
  return useMemo(() => (brick ? build(brick.kind, candles, brick) : candles), [build, brick, candles]);
}

/** Those of the active chart, as of the last poll. */
export function useBars() {
  const { liveCandles } = useMarketCandles();
  const { brick } = useKindProps();
  return { bars: useBarsOf(liveCandles, brick), brick };
}
