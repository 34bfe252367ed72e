/*
 * Connects the mounted market screen to the registry through which callers reach it. One hook
 * reports the loaded candles and registers the chart view, the other registers the whole screen;
 * both registrations end when the component unmounts.
 */
import { useEffect, useLayoutEffect } from "react";
import { kindName } from "../../drawings/kinds/index.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { PANEL_TABS } from "../panel/tabs.ts";
import { chartViewHandle, reportLoaded } from "./chart-view.ts";
import { marketScreenHandle } from "./market-screen.ts";
import { registerChartView, registerMarketScreen } from "./reach.ts";

function useChartViewControl(): void {
  const { symbol, plan, baseName } = useMarket();
  const { candles } = useMarketCandles();
  // Stale candles count as none, so a waiting move isn't made on them.
  const brokerSymbol = candles.stale ? undefined : candles.data?.symbol;
  useEffect(
    () => reportLoaded(brokerSymbol === undefined ? undefined : { symbol, tf: plan.id, brokerSymbol }),
    [symbol, plan.id, brokerSymbol],
  );
  // The returned function becomes the effect's cleanup, so a changed baseName replaces the old
  // handle.
  useLayoutEffect(() => registerChartView(chartViewHandle(baseName)), [baseName]);
}

function useMarketControl(): void {
  const { baseName } = useMarket();
  const editor = useDrawingEditor();
  useLayoutEffect(() => {
    const tabs = PANEL_TABS.map(({ id }) => id);
    const drawingTool = () => {
      // Read when it is asked for, so a change of tool needs no new registration.
      const tool = editor.tool.get();
      return tool && kindName(tool);
    };
    return registerMarketScreen(marketScreenHandle({ baseName, tabs, drawingTool }));
  }, [baseName, editor]);
}

/** Lets AI callers reach the screen while it is shown. */
export function Handles(): null {
  useChartViewControl();
  useMarketControl();
  return null;
}
