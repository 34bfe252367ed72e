/*
 * Builds the chart layer for the symbol's drawings from the editor, the timeframe, the shown
 * settings and the market's menu and grid actions, and has older history loaded where drawings
 * need it.
 */
import { useCallback } from "react";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useDrawingsLayer } from "../../drawings/layer/use-drawings-layer.tsx";
import { useMarket, useMarketCandles } from "../context.tsx";
import { planGridBetween } from "../grids/plan.ts";
import { useDrawingMenu } from "../menus/use-menus.ts";
import { shownSettings } from "../settings/draft.ts";
import { useDrawingEditor } from "./context.tsx";
import { useDrawnHistory } from "./use-drawn-history.ts";

/** The symbol's drawings, and the hand that draws. */
export function useMarketDrawingsLayer(): ChartLayer {
  const market = useMarket();
  const { candleSymbol } = useMarketCandles();
  const editor = useDrawingEditor();
  useDrawnHistory(editor.drawings);
  // The grid callback keeps its identity until the market or the candles' symbol changes, and
  // gives false while those two symbols differ.
  return useDrawingsLayer(editor, market.plan.id, {
    aiMarks: shownSettings.usePart(({ aiMarks }) => aiMarks),
    fibColors: shownSettings.usePart(({ fibColors }) => fibColors),
    onMenu: useDrawingMenu(),
    onGrid: useCallback(
      (first, last) => candleSymbol === market.brokerSymbol && planGridBetween(market, first, last),
      [market, candleSymbol],
    ),
  });
}
