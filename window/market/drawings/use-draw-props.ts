/*
 * Gathers what the plot needs to draw and edit drawings: the editor, the timeframe, the shown
 * settings, the menu and the grid planner. It also has older history loaded where drawings need
 * it.
 */
import { useDraw } from "../../drawings/layer/use-draw.tsx";
import { useMarket, useMarketCandles } from "../context.tsx";
import { planGridBetween } from "../grids/plan.ts";
import { useDrawingMenu } from "../menus/use-menus.ts";
import type { PlotProps } from "../plot/plot-props.ts";
import { shownSettings } from "../settings/draft.ts";
import { useDrawingEditor } from "./context.tsx";
import { useDrawnHistory } from "./use-drawn-history.ts";

export function useDrawProps(): PlotProps {
  const market = useMarket();
  const { candleSymbol } = useMarketCandles();
  const editor = useDrawingEditor();
  useDrawnHistory(editor.drawings);
  const draw = useDraw(editor, market.plan.id, {
    aiMarks: shownSettings.usePart(({ aiMarks }) => aiMarks),
    fibColors: shownSettings.usePart(({ fibColors }) => fibColors),
    onMenu: useDrawingMenu(),
    // Gives false while the candles still belong to another symbol, so no grid is planned on them.
    onGrid: (first, last) => candleSymbol === market.brokerSymbol && planGridBetween(market, first, last),
  });
  return { draw };
}
