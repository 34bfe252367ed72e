/*
 * Draws a price alert on the chart as a line that can be dragged, with a tip beside it that holds
 * its text and a delete button. The keyboard, the context menu and the button all end in `act`,
 * which hands the alert's id and the place to the stage's handler.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import type { ChartLine } from "../chart-line.ts";
import type { PagePoint } from "../geometry.ts";
import { claimKey } from "../view/pointer.ts";
import { HitLine, LineSlider, type LineStage, priceInHand } from "./line-slider.tsx";
import { BY_KEYS, PlotBox, PlotButton, PlotIcon } from "./plot-button.tsx";

/**
 * Matches only a number at the very end, such as the 2,400.50 in "XAUUSD > 2,400.50", so digits
 * earlier in the label stay.
 */
const TRAILING_FIGURE = /\d[\d.,]*$/;

export function AlertLine({ line, stage }: { line: ChartLine; stage: LineStage }) {
  const { plotW, scale, digits, onAlertAct } = stage;
  const price = priceInHand(line, stage);
  const y = scale.y(price);
  // Expects ids of the form "a:…" and passes on what follows the prefix. Without a handler nothing
  // happens.
  const act = (action: "delete" | "menu", at: PagePoint) => onAlertAct?.(line.id.slice("a:".length), action, at);
  // While the price in hand differs from the line's own, the label's figure follows it.
  const label = price === line.price ? line.label : line.label.replace(TRAILING_FIGURE, formatNumber(price, digits));
  // Above the line, and touching it: the pointer gets to the button without leaving.
  const tipY = Math.round(y) + (y < 24 ? 11 : -11);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what the controls inside it leave alone
    <g
      className="line-alert"
      data-line={line.id}
      data-dim={line.dim || undefined}
      onKeyDown={(event) => {
        if (event.key !== "Delete" && event.key !== "Backspace") return;
        claimKey(event);
        // A key held down is claimed each time it repeats, but deletes once.
        if (!event.repeat) act("delete", BY_KEYS);
      }}
      onContextMenu={(event) => {
        // With no handler the event is left alone, and the browser's own menu can open.
        if (!onAlertAct) return;
        event.preventDefault();
        event.stopPropagation();
        act("menu", { clientX: event.clientX, clientY: event.clientY });
      }}
    >
      <LineSlider
        line={line}
        stage={stage}
        name={`Alert ${line.label}`}
        tip={t("Alert: {label}. Tarik untuk mengubah harga, klik kanan untuk Jeda, Ubah atau Hapus.", {
          label: line.tip ? `${line.label} (${line.tip})` : line.label,
        })}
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
          onPress={(at) => act("delete", at)}
        >
          <PlotBox x={plotW - 24} y={tipY} width={18} height={16} />
          <PlotIcon name="trash" x={plotW - 15} y={tipY} />
        </PlotButton>
      </g>
    </g>
  );
}
