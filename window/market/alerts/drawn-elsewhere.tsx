/*
 * Tells the user when the chart's bars or scale show a sloping line or a study otherwise than its
 * alert reads it. The component puts the notes into the list of alerts, while the hook sends them
 * as chart messages when the bar kind or the scale changes. The hook also reports deleted lines
 * that active alerts followed. It reads the alerts from the store at each event, so a change of
 * the alerts alone brings no message.
 */
import { useEffect } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { DRAWING_REUSE_MS } from "../../alerts/drawn-lines.ts";
import { alertConditions, alertDrawnLines, isOfChart, type PriceAlert } from "../../alerts/records.ts";
import { priceAlerts } from "../../alerts/store.ts";
import { type ChartKindId, chartKindLabel, isPriceChartKind } from "../../base/chart/kinds/chart-kinds.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { useMarket } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { setNote, setUndoableNote } from "../messages.ts";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { isDrawnElsewhere } from "./choices.ts";

const elsewhereText = () =>
  t("Alert garis miring mengikuti garisnya di candle dan skala biasa, bukan seperti yang terlihat di chart sekarang.");

const studiesText = (kind: ChartKindId) =>
  t("Alert indikator dihitung dari candle, bukan dari bar {kind} yang terlihat di chart sekarang.", {
    kind: chartKindLabel(kind),
  });

/** Whether it watches a study, which has other values over such bars. */
const readsCandles = (alert: PriceAlert, kind: ChartKindId) =>
  isPriceChartKind(kind) && alertConditions(alert).some(({ source }) => source);

const follows = (alert: PriceAlert, id: number) => alertDrawnLines(alert).some(({ drawing }) => drawing === id);

/** Stands in the list of alerts with those whose line or study is elsewhere on their symbol's chart. */
export function DrawnElsewhere({ alert }: { alert: PriceAlert }) {
  const kind = chartKindOf(alert.symbol).use();
  const { mode: scale } = priceScaleOf(alert.symbol).use();
  const hasLine = alertDrawnLines(alert).length > 0;
  // Until the drawings have come the list is empty, so the note on the line is missing rather than
  // wrong.
  const drawings = useTool("list_chart_drawings", undefined, DRAWING_REUSE_MS, hasLine).data?.drawings ?? [];
  const isElsewhere = drawings.some((line) => follows(alert, line.id) && isDrawnElsewhere(line, { kind, scale }));
  return (
    <>
      {isElsewhere && <p className="al-note warn">{elsewhereText()}</p>}
      {readsCandles(alert, kind) && <p className="al-note warn">{studiesText(kind)}</p>}
    </>
  );
}

/** Says so, too, when the chart gets such a scale, or such bars, and when a line that an alert follows is deleted. */
export function useToldElsewhere(): void {
  const { symbol, brokerSymbol } = useMarket();
  const { drawings } = useDrawingEditor();
  useEffect(() => {
    const [chartKind, priceScale] = [chartKindOf(symbol), priceScaleOf(symbol)];
    const tell = () => {
      // Both settings are read at each call, so the check also takes in the one that didn't change
      // just now.
      const on = { kind: chartKind.get(), scale: priceScale.get().mode };
      const active = priceAlerts.get().filter(({ state }) => state === "active");
      const isFollowed = ({ id }: { id: number }) => active.some((alert) => follows(alert, id));
      if (drawings.list.some((line) => isFollowed(line) && isDrawnElsewhere(line, on))) setNote(elsewhereText());
      // Alerts on lines were matched by the ids of this chart's drawings. One on a study has no
      // such id here, so it is matched by its symbol.
      const here = active.filter((alert) => isOfChart(alert, { symbol, brokerSymbol }));
      if (here.some((alert) => readsCandles(alert, on.kind))) setNote(studiesText(on.kind));
    };
    // The list as last seen, since the event itself doesn't say what is gone. If it held ids 1 and
    // 2 and only 2 is still found, 1 was deleted.
    let before = drawings.list;
    const tellGone = () => {
      const gone = before.filter(({ id }) => !drawings.find(id));
      // This must come before the return below, or a later change would count the same deletion
      // again.
      before = drawings.list;
      const active = priceAlerts.get().filter(({ state }) => state === "active");
      if (!gone.some(({ id }) => active.some((alert) => follows(alert, id)))) return;
      // After the note on what was deleted.
      queueMicrotask(() => setUndoableNote(t("Garis yang punya alert dihapus, jadi alert itu tidak berbunyi lagi.")));
    };
    // The stop functions are kept for the cleanup: with another symbol the effect runs anew, and
    // the old symbol's settings must no longer send notes.
    const stops = [chartKind.subscribe(tell), priceScale.subscribe(tell), drawings.state.subscribe(tellGone)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [symbol, brokerSymbol, drawings]);
}
