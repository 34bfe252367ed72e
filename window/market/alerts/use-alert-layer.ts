/*
 * Builds the two chart layers with the alerts' lines and ties the user's actions to them. The
 * store's alerts are narrowed to the current account, made into lines and split by their dim flag
 * into idle and watching ones. Deleting and the menu find the line's alert in the store again
 * before they act. The hook for the layers also starts the notes on lines and studies and the
 * moving along with drawings, so these work only while it is mounted.
 */
import { useMemo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { alertAccountMatches, type PriceAlert } from "../../alerts/records.ts";
import { priceAlerts } from "../../alerts/store.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import type { DrawingEditor } from "../../drawings/editor.ts";
import { kindName } from "../../drawings/kinds/index.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { showMenu } from "../menus/open-menu.tsx";
import { shownSettings } from "../settings/draft.ts";
import { useAlertColor } from "../settings/look.ts";
import { alertLineMenu, dropAlert, moveAlertLine } from "./actions.ts";
import { useAlertLinesLayer } from "./alert-layer.tsx";
import { type AlertLine, alertLines, alertOfLine } from "./alert-lines.ts";
import { useToldElsewhere } from "./drawn-elsewhere.tsx";
import { useToldInputs } from "./kept-inputs.ts";
import { useAlertsAlong } from "./move-along.ts";

/**
 * One shared array, so that layers without lines get the same value each time.
 */
const NONE: readonly AlertLine[] = [];

export function useAlertLines(): AlertLine[] {
  const { symbol, brokerSymbol } = useMarket();
  const all = priceAlerts.use();
  const account = useAccountKey();
  const show = shownSettings.usePart((settings) => settings.alertLines);
  const activeOnly = shownSettings.usePart((settings) => settings.alertActiveOnly);
  return useMemo(() => {
    const list = all.filter((alert) => alertAccountMatches(alert, account));
    return alertLines({ list, chart: { symbol, brokerSymbol }, show, activeOnly });
  }, [all, account, symbol, brokerSymbol, show, activeOnly]);
}

/** The drawing that an alert's line covers there. */
function drawingUnder({ clientX, clientY }: PagePoint, { drawings }: DrawingEditor): ChartDrawing | undefined {
  // The browser lists the elements from the topmost down, so the alert's own line doesn't hide a
  // drawing below it. The first one inside a marked drawing wins.
  const found = document.elementsFromPoint(clientX, clientY).map((part) => part.closest("[data-drawing]"));
  // If nothing is found the id becomes NaN, which equals no drawing's id.
  return drawings.find(Number(found.find(Boolean)?.getAttribute("data-drawing")));
}

/**
 * Those that watch nothing now, and those that do. The first lie behind the drawings: once an alert has rung, the line on
 * which it was set is the user's to take again.
 */
export function useAlertLayers(): [idle: ChartLayer, watching: ChartLayer] {
  const editor = useDrawingEditor();
  const lines = useAlertLines();
  useToldElsewhere();
  useToldInputs();
  useAlertsAlong();
  // While the candles are still another symbol's, its prices are no place for these lines.
  const shown = useMarketCandles().candleSymbol === useMarket().brokerSymbol;
  const [idle, watching] = useMemo(
    () => (shown ? [lines.filter(({ dim }) => dim), lines.filter(({ dim }) => !dim)] : [NONE, NONE]),
    [shown, lines],
  );
  const act = (line: AlertLine, run: (alert: PriceAlert) => void) => {
    // The line was made from an earlier state of the store, so its alert may be gone by now; then
    // nothing happens.
    const alert = alertOfLine(priceAlerts.get(), line.id);
    if (!alert) return;
    // The selected drawing is let go before the alert is acted on, so the two don't compete for
    // the user's next step.
    editor.select(null);
    run(alert);
  };
  const menu = (alert: PriceAlert, at: PagePoint) => {
    const under = drawingUnder(at, editor);
    const entries = alertLineMenu(alert);
    if (under) {
      const label = t("Pilih {name} di sini", { name: kindName(under.kind).toLowerCase() });
      // Goes to the top of the menu. It is the way to a drawing that the alert's line covers and
      // keeps from being clicked.
      entries.unshift({ label, run: () => editor.select(under.id) });
    }
    showMenu(at, entries);
  };
  // Moving goes by the line's id alone and leaves the selection as it is; the other two go through
  // act.
  const actions = {
    onMove: ({ id }: AlertLine, price: number) => moveAlertLine(id, price),
    onDelete: (line: AlertLine) => act(line, dropAlert),
    onMenu: (line: AlertLine, at: PagePoint) => act(line, (alert) => menu(alert, at)),
  };
  const color = useAlertColor();
  return [useAlertLinesLayer(idle, color, actions, "idle-alerts"), useAlertLinesLayer(watching, color, actions)];
}
