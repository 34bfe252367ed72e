import { useMemo, useState } from "react";
import { livePriceChart } from "../../base/chart/kinds/price-chart.ts";
import { useMarketCandles } from "../context.tsx";
import { useKindProps } from "./use-kind-props.ts";

/** The bars that the chart draws, as of the last poll: the candles, or what a kind builds from their prices. */
export function useBars() {
  const { liveCandles } = useMarketCandles();
  const { brick } = useKindProps();
  const [build] = useState(livePriceChart);
  const bars = useMemo(
    () => (brick ? build(brick.kind, liveCandles, brick) : liveCandles),
    [build, brick, liveCandles],
  );
  return { bars, brick };
}
