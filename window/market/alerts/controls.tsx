/*
 * Ties alerts to the market screen: a button that opens the alert dialog and shows how many alerts
 * are active, the pane with the list of alerts, and a button for the selected drawing. They take
 * the symbol and its facts from the market context, and leave the work to the dialog and to
 * actions.ts. While the facts are missing, none of them starts a new alert.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { AlertsPanel } from "../../alerts/panel/panel.tsx";
import { isOfChart } from "../../alerts/records.ts";
import { priceAlerts } from "../../alerts/store.ts";
import { aiConfirm } from "../../base/widgets/ai-marks.ts";
import { IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { SmallAction } from "../../drawings/tools/small-action.tsx";
import { useMarket } from "../context.tsx";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { lineAlertOf, toggleLineAlert } from "./actions.ts";
import { isLowerLine } from "./alert-lines.ts";
import { canFollow, whyNoAlert } from "./choices.ts";
import { DrawnElsewhere } from "./drawn-elsewhere.tsx";
import { openAlertDraft } from "./open.ts";
import { useAlertLines } from "./use-alert-layer.ts";
import "./controls.css";

export function AlertButton() {
  const { symbol, facts } = useMarket();
  // A channel has two lines but is one alert, so its lower line isn't counted. Dim lines watch
  // nothing and are left out.
  const active = useAlertLines().filter(({ id, dim }) => !dim && !isLowerLine(id)).length;
  const name = t("Buat alert di {symbol} (Alt+A)", { symbol });
  return (
    <IconButton
      className="mk-alert-button"
      label={active > 0 ? `${name}, ${t("{n} alert harga aktif di simbol ini", { n: active })}` : name}
      tip={t("Buat alert (Alt+A)")}
      aria-haspopup="dialog"
      disabled={!facts}
      onClick={() => openAlertDraft()}
    >
      <Icon name="alert" size={18} />
      {active > 0 && <span className="mk-count">{active}</span>}
    </IconButton>
  );
}

/**
 * A new alert needs the market's facts; editing one from the list does not wait for them.
 */
export function AlertsPane() {
  const market = useMarket();
  return (
    <AlertsPanel
      isShown={(alert) => isOfChart(alert, market)}
      onNew={() => market.facts && openAlertDraft()}
      onEdit={(alert) => openAlertDraft(undefined, alert)}
      Remark={DrawnElsewhere}
    />
  );
}

/** In the bar of the selected drawing. */
export function DrawingAlertButton({ drawing }: { drawing: ChartDrawing }) {
  const market = useMarket();
  const kind = chartKindOf(market.symbol).use();
  const { mode: scale } = priceScaleOf(market.symbol).use();
  // The hooks stand above the returns below, since React needs them in the same order at every
  // render.
  const on = priceAlerts.usePart((list) => lineAlertOf(list, drawing) !== undefined);
  if (!market.facts) return null;
  // A horizontal line has one price, so the dialog opens with that number. It is a plain price
  // alert, which isn't tied to the drawing.
  if (drawing.kind === "hline" || drawing.kind === "hray") {
    const label = t("Pasang alert di harga gambar ini");
    return <SmallAction label={label} tip={label} icon="alert" onClick={() => openAlertDraft(drawing.points[0].p)} />;
  }
  // Also leaves out a drawing that is still being stored, as its id can't be referred to yet.
  if (!canFollow(drawing)) return null;
  // An alert that is set can be removed whatever the chart looks like now. If a sloping line got
  // its alert on a normal scale and the chart then turned logarithmic, the button stays enabled.
  const why = on ? undefined : whyNoAlert(drawing, { kind, scale });
  return (
    <SmallAction
      label={t("Alert saat candle tutup menembus garis ini")}
      tip={on ? t("Hapus alert garis ini") : (why ?? t("Pasang alert saat candle tutup menembus garis ini"))}
      icon="alert"
      disabled={why !== undefined}
      aria-pressed={on}
      onClick={() => toggleLineAlert(market, drawing)}
      {...aiConfirm("alert")}
    />
  );
}
