/*
 * Computes the studies of the active chart and gives them to components through a context and to
 * other code through a module variable. The provider also asks for older candles when the studies
 * need more than are held. It reads the app and market contexts, so it has to stand inside them.
 */
import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo } from "react";
import { useApp } from "../../base/app-context.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { barsForStudies } from "../../studies/instance.ts";
import type { ChartScript } from "../../studies/scripts/script-study.ts";
import { useChartScripts } from "../../studies/scripts/use-chart-scripts.ts";
import { type StudiesState, useStudies } from "../../studies/store/use-studies.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useBars } from "../plot/use-bars.ts";

export interface MarketStudies extends StudiesState {
  scripts: readonly ChartScript[] | undefined;
}

const StudiesContext = createContext<MarketStudies | undefined>(undefined);
let shown: MarketStudies | undefined;

/** The studies of the active chart. */
export function useMarketStudies(): MarketStudies {
  const studies = useContext(StudiesContext);
  if (!studies) throw new Error("Used outside the market screen");
  return studies;
}

/** The same for code outside the component tree, as it was last drawn; none while the screen isn't shown. */
export const marketStudies = (): MarketStudies | undefined => shown;

/** Loads as much history as the studies on the chart need to be right. */
function useStudyHistory({ list }: StudiesState): void {
  const { plan } = useMarket();
  const { liveCandles, canLoadMore, needHistory } = useMarketCandles();
  const needed = barsForStudies(list, plan.id);
  const held = liveCandles.length;
  // Runs again as the number of candles grows: with 300 held and 500 needed it asks on, until
  // there are enough or no more can be loaded. An empty chart waits for its first candles.
  useEffect(() => {
    if (held > 0 && held < needed && canLoadMore) needHistory();
  }, [held, needed, canLoadMore, needHistory]);
}

export function StudiesProvider({ children }: { children: ReactNode }) {
  const { symbol, plan, digits } = useMarket();
  // The chosen symbol stands in while the candles name none.
  const brokerSymbol = useMarketCandles().candleSymbol ?? symbol;
  const scripts = useChartScripts(useApp().connected);
  const perPair = chartSettings.usePart((settings) => settings.studiesPerSymbol);
  const state = useStudies({ bars: useBars().bars, digits, tf: plan.id, scripts, brokerSymbol, perPair, symbol });
  useStudyHistory(state);
  const studies = useMemo(() => ({ ...state, scripts }), [state, scripts]);
  // A layout effect sets this before the browser paints. On a change the cleanup runs just before
  // the new value is set, and on unmount it leaves none.
  useLayoutEffect(() => {
    shown = studies;
    return () => {
      shown = undefined;
    };
  }, [studies]);
  return <StudiesContext value={studies}>{children}</StudiesContext>;
}
