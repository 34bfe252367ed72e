import { createContext, useContext, useLayoutEffect } from "react";
import type { Readable } from "../state/store.ts";
import type { PriceScale } from "./scales/price-scale.ts";
import type { ChartView } from "./view/chart-view.ts";
import { useLastGiven } from "./view/use-last-given.ts";

export const ChartContext = createContext<ChartView | undefined>(undefined);

/** The chart on which a layer's handles and cards lie. */
export function useChart(): ChartView {
  const view = useContext(ChartContext);
  if (!view) throw new Error("Used outside a chart");
  return view;
}

/** Has the chart paint again whenever what its painters read has changed. */
export function useRepaint({ subscribe }: Readable<unknown>): void {
  const { repaint } = useChart();
  useLayoutEffect(() => subscribe(repaint), [subscribe, repaint]);
}

/** While the chart is dragged or flung nothing can be touched, so a hundred handles needn't follow every frame. */
export function useRestingScale(): { scale: PriceScale; className?: string } {
  const { scene } = useChart();
  const resting = scene.usePart(({ scale, moving }) => (moving ? undefined : scale));
  const scale = useLastGiven(resting, scene.get().scale);
  return { scale, className: resting ? undefined : "chart-asleep" };
}
