/*
 * Gathers the features' layers into one list, in which position alone decides what covers what.
 * The hooks called here read their own feature's state, so nothing is passed in from outside. A
 * feature with nothing to show can still hand back a layer that holds just its id, as the baseline
 * does for other chart kinds.
 */
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useGripsLayer } from "../../drawings/layer/grips-layer.tsx";
import { useNewsLayer } from "../../news/on-chart/news-layer.tsx";
import { usePlanLayer } from "../../team/plan-layer.tsx";
import { useAlertLayers } from "../alerts/use-alert-layer.ts";
import { useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { useMarketDrawingsLayer } from "../drawings/use-market-drawings-layer.ts";
import { useExecutionsLayer } from "../executions/executions-layer.tsx";
import { useSymbolExecutions } from "../executions/use-symbol-executions.ts";
import { useGridLayer } from "../grids/on-chart.tsx";
import { usePlusLayer } from "../menus/use-menus.ts";
import { useAlertColor } from "../settings/look.ts";
import { useMarketTradeLayers } from "../trading/use-market-trade-layers.ts";
import { useBaselineLayer } from "./use-kind-props.ts";
import { useNewsMarkers } from "./use-news-markers.ts";
import { useZonesLayer } from "./zones-layer.ts";

/** What features show on the active chart, from the back to the front. */
export function useLayers(): ChartLayer[] {
  // Two layers, since the alerts must go between them: the buttons lie above the alert lines, the
  // trades below.
  const [trades, tradeButtons] = useMarketTradeLayers();
  // Split as well: idle alerts stay behind the drawings, the others come above the trades.
  const [idleAlerts, alerts] = useAlertLayers();
  // The hooks inside this list run from top to bottom on every render, so an entry must not be
  // made conditional.
  return [
    useZonesLayer(),
    idleAlerts,
    useMarketDrawingsLayer(),
    useGridLayer(),
    useBaselineLayer(),
    usePlanLayer(useMarketCandles().candleSymbol, useAlertColor()),
    // Whoever closes a position or sets its stop moves along its line, past the marks of earlier fills.
    useExecutionsLayer(useSymbolExecutions()),
    trades,
    alerts,
    tradeButtons,
    usePlusLayer(),
    useNewsLayer(useNewsMarkers()),
    useGripsLayer(useDrawingEditor()),
  ];
}
