/*
 * Puts price alerts on the chart as a layer of two halves: a painting that draws the lines, and
 * handles that take drags, keys, presses and the context menu. Both read one drag store, so a line
 * in the hand shows the price where it is held, while `lines` keeps the old one until the alert
 * itself has changed. The layer changes no alert: moves, deletes and menus go out through the
 * actions that its caller gives.
 */
import { useMemo, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { PagePoint } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { HitLine, LineSlider, type LineStage, priceInHand } from "../../base/chart/lines/line-slider.tsx";
import { PlotBox, PlotButton, PlotIcon } from "../../base/chart/lines/plot-button.tsx";
import { awaitsEnter, type PriceDrag, PriceHand } from "../../base/chart/lines/price-hand.ts";
import { inPlot, priceLinesPainting } from "../../base/chart/lines/price-lines.ts";
import { useChart, useRepaint, useRestingScale } from "../../base/chart/use-chart.ts";
import { claimKey } from "../../base/chart/view/pointer.ts";
import { formatNumber } from "../../base/format.ts";
import { type Store, store } from "../../base/state/store.ts";
import type { AlertLine } from "./alert-lines.ts";
import "./alert-layer.css";

/**
 * Matches only a number that ends the text: in "1.10 to 1.2050" that is 1.2050. A label that ends
 * in anything else stays as it is during a drag.
 */
const TRAILING_FIGURE = /\d[\d.,]*$/;

/**
 * The line that is handed over still has its price from before the drag; the new one comes beside
 * it.
 */
interface AlertLineActions {
  onMove: (line: AlertLine, price: number) => void;
  onDelete: (line: AlertLine) => void;
  onMenu: (line: AlertLine, at: PagePoint) => void;
}

function Handle({ line, stage, onMove, onDelete, onMenu }: { line: AlertLine; stage: LineStage } & AlertLineActions) {
  const { plotW, scale, drag } = stage;
  const price = priceInHand(line, drag);
  // Less than 24 pixels from the top the tip goes below the line: for y = 10 it is at 21, for y =
  // 100 at 89.
  const y = scale.y(price);
  const moved =
    price === line.price ? line.label : line.label.replace(TRAILING_FIGURE, formatNumber(price, scale.digits));
  // All handles share one drag, so its id must be compared before this line says that it awaits
  // confirmation.
  const label = drag?.id === line.id && awaitsEnter(drag) ? `${moved}, ${t("menunggu konfirmasi")}` : moved;
  // Above the line, and touching it: the pointer gets to the button without leaving.
  const tipY = Math.round(y) + (y < 24 ? 11 : -11);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what the controls inside it leave alone
    <g
      className="line-alert"
      data-line={line.id}
      // A press on the line leaves the focus here, so that the alert can still be deleted by key.
      tabIndex={-1}
      data-dim={line.dim || undefined}
      onKeyDown={(event) => {
        if (event.key !== "Delete" && event.key !== "Backspace") return;
        // Claimed before the check for repeats, so that a key held down doesn't reach other
        // listeners either, though it deletes only once.
        claimKey(event);
        if (!event.repeat) onDelete(line);
      }}
      onContextMenu={(event) => {
        // Keeps the browser's own menu away; stopping the event keeps it from the handlers of the
        // elements around this one.
        event.preventDefault();
        event.stopPropagation();
        onMenu(line, { clientX: event.clientX, clientY: event.clientY });
      }}
    >
      <LineSlider
        line={line}
        stage={stage}
        name={`Alert ${moved}`}
        tip={t("Alert: {label}. Tarik untuk mengubah harga, klik kanan untuk Jeda, Ubah atau Hapus.", {
          label: line.tip ? `${line.label} (${line.tip})` : line.label,
        })}
        // It watches nothing now, and would again: whoever pans the chart doesn't mean it.
        yieldsToPan={line.dim}
        onMove={(to) => onMove(line, to)}
      >
        <HitLine y={y} to={plotW} />
      </LineSlider>
      <g className="line-alert-tip">
        <text className="line-text" x={plotW - 30} y={tipY}>
          {line.tip ? `${label} · ${line.tip}` : label}
        </text>
        <PlotButton
          className="line-close"
          name={t("Hapus alert {label}", { label: line.label })}
          tip={t("Hapus alert ini")}
          onPress={() => onDelete(line)}
        >
          <PlotBox x={plotW - 24} y={tipY} width={18} height={16} />
          <PlotIcon name="trash" x={plotW - 15} y={tipY} />
        </PlotButton>
      </g>
    </g>
  );
}

/**
 * Undefined while no line is held.
 */
type Drag = Store<PriceDrag | undefined>;

interface HandlesProps extends AlertLineActions {
  lines: readonly AlertLine[];
  drag: Drag;
}

function Handles({ lines, drag, ...actions }: HandlesProps) {
  const { scene } = useChart();
  const { scale, className = "" } = useRestingScale();
  const plotW = scene.usePart(({ layout }) => layout.plotW);
  // Must outlive the renders that a drag causes, so it is made anew only for another store.
  const hand = useMemo(() => new PriceHand(drag), [drag]);
  const held = drag.use();
  const stage: LineStage = { hand, drag: held, scale, plotW };
  // The painting reads the drag only when it paints, so each change of the drag has to ask for a
  // repaint.
  useRepaint(drag);
  // Lines outside the plot get no handle, except the one that is held: without it, a drag past the
  // edge would remove the very element that is being dragged.
  return (
    <g className={`chart-lines ${className}`}>
      {lines
        .filter(({ id, price }) => id === held?.id || inPlot(scale, scale.y(price)))
        .map((line) => (
          <Handle key={line.id} line={line} stage={stage} {...actions} />
        ))}
    </g>
  );
}

export function useAlertLinesLayer(
  lines: readonly AlertLine[],
  color: string,
  actions: AlertLineActions,
  id = "alerts",
): ChartLayer {
  // Made once for each mounted layer, so two layers never share a drag.
  const [drag] = useState<Drag>(() => store<PriceDrag | undefined>(undefined));
  // The look of the lines is worked out once per change of `lines` or `color`; the price is looked
  // up at each paint, so a drag needs no new painting.
  const painting = useMemo(() => {
    const shown = lines.map((line) => ({ ...line, color, tagColor: color, dash: [5, 4], alpha: line.dim ? 0.4 : 1 }));
    return priceLinesPainting("alerts", () => shown.map((line) => ({ ...line, price: priceInHand(line, drag.get()) })));
  }, [lines, color, drag]);
  return { id, painting, handles: lines.length > 0 && <Handles {...{ lines, drag }} {...actions} /> };
}
