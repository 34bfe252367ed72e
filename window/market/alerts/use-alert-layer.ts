import { useMemo } from "react";
import { alertAccountMatches, type PriceAlert } from "../../alerts/records.ts";
import { priceAlerts } from "../../alerts/store.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { showMenu } from "../menus/open-menu.tsx";
import { shownSettings } from "../settings/draft.ts";
import { useAlertColor } from "../settings/look.ts";
import { alertLineMenu, dropAlert, moveAlertLine } from "./actions.ts";
import { useAlertLinesLayer } from "./alert-layer.tsx";
import { type AlertLine, alertLines, alertOfLine } from "./alert-lines.ts";
import { useToldElsewhere } from "./drawn-elsewhere.tsx";
import { useAlertsAlong } from "./move-along.ts";

const NONE: readonly AlertLine[] = [];

export function useAlertLines(): AlertLine[] {
  const { symbol, brokerSymbol = symbol } = useMarket();
  const all = priceAlerts.use();
  const account = useAccountKey();
  const show = shownSettings.usePart((settings) => settings.alertLines);
  const activeOnly = shownSettings.usePart((settings) => settings.alertActiveOnly);
  return useMemo(() => {
    const list = all.filter((alert) => alertAccountMatches(alert, account));
    return alertLines({ list, names: [symbol, brokerSymbol], show, activeOnly });
  }, [all, account, symbol, brokerSymbol, show, activeOnly]);
}

export function useAlertLayer(): ChartLayer {
  const editor = useDrawingEditor();
  const lines = useAlertLines();
  useToldElsewhere();
  useAlertsAlong();
  // While the candles are still another symbol's, its prices are no place for these lines.
  const shown = useMarketCandles().candleSymbol === useMarket().brokerSymbol;
  const act = (line: AlertLine, run: (alert: PriceAlert) => void) => {
    const alert = alertOfLine(priceAlerts.get(), line.id);
    if (!alert) return;
    editor.select(null);
    run(alert);
  };
  return useAlertLinesLayer(shown ? lines : NONE, useAlertColor(), {
    onMove: ({ id }, price) => moveAlertLine(id, price),
    onDelete: (line) => act(line, dropAlert),
    onMenu: (line, at) => act(line, (alert) => showMenu(at, alertLineMenu(alert))),
  });
}
