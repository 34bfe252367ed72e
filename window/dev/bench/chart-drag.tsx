/*
 * Mounts the app's candle chart with a long history, forty drawings, trade lines, alerts and
 * studies, to be dragged about under full load. Moves, deletions and menus of lines are ignored,
 * so the handlers change no data.
 */
import { CandleChart } from "../../base/chart/candle-chart.tsx";
import { useDrawingsLayer } from "../../drawings/layer/use-drawings-layer.tsx";
import { useAlertLinesLayer } from "../../market/alerts/alert-layer.tsx";
import type { TradesInput } from "../../market/trade-lines/shown-trades.ts";
import { useTradeLayers } from "../../market/trade-lines/trade-layers.tsx";
import { madeUpDrawings } from "../drawing-data.ts";
import { editor, HOST } from "./editor.ts";
import { ALERTS, CANDLES, LINES, STUDIES } from "./long-history.ts";
import { mount } from "./mount.ts";

/** Forty drawings of all kinds: half among the newest bars, half spread far back. */
const DRAWINGS = [300, 8000].flatMap((bars) => madeUpDrawings("XAUUSD", CANDLES.slice(-bars), 20));
// The drawings come from two separate calls, so they are numbered again, 1 to 40, to have no id
// twice.
editor.drawings.take(DRAWINGS.map((drawing, k) => ({ ...drawing, id: k + 1 })));

const TRADES: TradesInput = { lines: LINES, mode: "all", look: {} };
const ignore = () => {};

/**
 * The layers come from hooks, which need a component to run in. Trade lines and their buttons are
 * separate layers, with the alerts between them in the list.
 */
function Chart() {
  const [trades, buttons] = useTradeLayers(TRADES, { onMove: ignore });
  const alerts = useAlertLinesLayer(ALERTS, "var(--draw-1)", { onMove: ignore, onDelete: ignore, onMenu: ignore });
  return (
    <CandleChart
      title="XAUUSD M15"
      digits={2}
      candles={CANDLES}
      bid={CANDLES[CANDLES.length - 1].close}
      studies={STUDIES}
      layers={[useDrawingsLayer(editor, "M15", HOST), trades, alerts, buttons]}
    />
  );
}

mount(<Chart />);
