/*
 * Chooses the alert entry of a drawing's menu by the kind of the drawing. Horizontal lines get an
 * alert at their price, and zones one at an edge picked by where the bid is. Other drawings that
 * an alert can follow get an entry that sets or removes an alert on the line; the rest get an
 * empty list.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { priceAlerts } from "../../alerts/store.ts";
import { formatNumber } from "../../base/format.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import type { MenuScope } from "../menus/scope.ts";
import { chartKindOf, priceScaleOf } from "../symbol-prefs.ts";
import { alertAtPriceItem, lineAlertOf, toggleLineAlert } from "./actions.ts";
import { canFollow, whyNoAlert } from "./choices.ts";

type Chart = Pick<MenuScope, "symbol" | "digits" | "plan" | "bid">;

function zoneEntry(chart: Chart, { points }: ChartDrawing): MenuItem {
  // Comparisons with NaN are false, so without a bid the low edge is taken and the zone never
  // counts as entered.
  const { bid = Number.NaN, digits } = chart;
  const prices = points.map(({ p }) => p);
  const [low, high] = [Math.min(...prices), Math.max(...prices)];
  // For a zone from 100 to 110, a bid of 115 gives 110 and a bid of 95 gives 100.
  const edge = bid > high ? high : low;
  const entry = alertAtPriceItem(chart, edge);
  if (bid >= low && bid <= high) return { ...entry, label: t("Harga sudah di dalam zona"), when: false };
  return { ...entry, label: t("Pasang alert saat harga masuk zona ({price})", { price: formatNumber(edge, digits) }) };
}

/** The alert that a drawing's menu offers, where its kind has one. */
export function drawingAlertEntries(chart: Chart, drawing: ChartDrawing): MenuItem[] {
  const { kind, points } = drawing;
  if (kind === "hline" || kind === "hray") return [alertAtPriceItem(chart, points[0].p)];
  if (kind === "zone") return [zoneEntry(chart, drawing)];
  if (!canFollow(drawing)) return [];
  const run = () => toggleLineAlert(chart, drawing);
  // This comes before the check for reasons against an alert, so one that exists can be removed
  // even on a chart kind or scale that rules out a new one.
  if (lineAlertOf(priceAlerts.get(), drawing)) return [{ icon: "alert", label: t("Hapus alert garis ini"), run }];
  const [kindNow, scale] = [chartKindOf(chart.symbol).get(), priceScaleOf(chart.symbol).get().mode];
  const why = whyNoAlert(drawing, { kind: kindNow, scale });
  const label = why ?? t("Pasang alert saat candle {tf} tutup menembus garis", { tf: chart.plan.label });
  return [{ icon: "alert", label, when: !why, run }];
}
