/*
 * Adds the alerts' lines to the props with which the plot shows the trades' lines. Both kinds
 * share one list and one handler for moves, which sorts them by isAlertLine. Deleting and the menu
 * first find the line's alert in the store.
 */
import { useMemo } from "react";
import { priceAlerts } from "../../alerts/store.ts";
import type { ChartLine } from "../../base/chart/chart-line.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { showMenu } from "../menus/open-menu.tsx";
import type { PlotProps } from "../plot/plot-props.ts";
import { shownSettings } from "../settings/draft.ts";
import { alertLineMenu, deleteAlert, moveAlertLine } from "./actions.ts";
import { alertLines, alertOfLine, isAlertLine } from "./alert-lines.ts";

export function useAlertLines(): ChartLine[] {
  // Without a broker's name the chart's own stands in, so both names to match are the same.
  const { symbol, brokerSymbol = symbol } = useMarket();
  const list = priceAlerts.use();
  const show = shownSettings.usePart((settings) => settings.alertLines);
  const activeOnly = shownSettings.usePart((settings) => settings.alertActiveOnly);
  return useMemo(
    () => alertLines({ list, names: [symbol, brokerSymbol], show, activeOnly }),
    [list, symbol, brokerSymbol, show, activeOnly],
  );
}

/** The props of the trades' lines, with the alerts' lines among them. */
export function useAlertProps(trades: PlotProps): PlotProps {
  const editor = useDrawingEditor();
  const own = useAlertLines();
  // While the candles are still another symbol's, its prices are no place for these lines.
  const shown = useMarketCandles().candleSymbol === useMarket().brokerSymbol && own.length > 0;
  // May be undefined. While no alert line is to be shown it is passed on as it is; otherwise the
  // alerts' lines follow after it.
  const others = trades.lines;
  return {
    ...trades,
    lines: useMemo(() => (shown ? [...(others ?? []), ...own] : others), [shown, others, own]),
    // Trades needn't have a handler for moves; a drag of their line then does nothing.
    onLineMove: (line, price) => (isAlertLine(line) ? moveAlertLine(line.id, price) : trades.onLineMove?.(line, price)),
    onAlertAct(lineId, action, at) {
      // The alert may have gone since its line was drawn, and then the action is dropped.
      const alert = alertOfLine(priceAlerts.get(), lineId);
      if (!alert) return;
      editor.select(null);
      if (action === "delete") deleteAlert(alert);
      else showMenu(at, alertLineMenu(alert));
    },
  };
}
