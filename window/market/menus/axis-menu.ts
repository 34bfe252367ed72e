/*
 * Builds the menu of a chart's price or time axis. The current settings are read once, when the
 * menu is built, and both the ticks and the actions of the switches rest on that reading. The
 * scale's mode and inversion are kept per symbol, whereas the plus button, time zone and day lines
 * are written to the shared chart settings. Both menus end with the entry that opens those
 * settings.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { AxisMenuEvent } from "../../base/chart/props.ts";
import type { ScaleMode } from "../../base/chart/scales/price-scale.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { openChartSettings } from "../settings/open.ts";
import { priceScaleOf } from "../symbol-prefs.ts";

function priceEntries(symbol: string, at: AxisMenuEvent): MenuItem[] {
  const scale = priceScaleOf(symbol);
  const { mode: now, invert } = scale.get();
  const { plus } = chartSettings.get();
  // Exactly one mode is ticked. Choosing the ticked one again changes nothing, unlike Alt+P and
  // Alt+L in keys.ts, which then return to "normal".
  const choice = (mode: ScaleMode["mode"]) => ({
    radio: true,
    checked: mode === now,
    run: () => scale.patch({ mode }),
  });
  return [
    { icon: "reset", label: t("Reset skala harga"), keys: "Alt+R", run: at.reset },
    { icon: "auto", label: t("Skala otomatis"), run: at.auto },
    { label: t("Balik skala"), keys: "Alt+I", sep: true, checked: invert, run: () => scale.patch({ invert: !invert }) },
    { label: t("Biasa"), sep: true, ...choice("normal") },
    { label: t("Persen"), keys: "Alt+P", ...choice("percent") },
    { label: t("Logaritmik"), keys: "Alt+L", ...choice("log") },
    {
      label: t("Tombol plus di sumbu harga"),
      sep: true,
      checked: plus,
      // Sets the opposite of what the tick showed, even if the setting has changed while the menu
      // was open.
      run: () => chartSettings.patch({ plus: !plus }),
    },
  ];
}

function timeEntries(at: AxisMenuEvent): MenuItem[] {
  const { tz: now, breaks } = chartSettings.get();
  const choice = (tz: typeof now) => ({ radio: true, checked: tz === now, run: () => chartSettings.patch({ tz }) });
  return [
    { icon: "reset", label: t("Reset skala waktu"), keys: "Alt+R", run: at.reset },
    { label: t("Waktu server broker"), sep: true, ...choice("server") },
    { label: t("Waktu komputer ini"), ...choice("local") },
    { label: t("Garis batas hari"), sep: true, checked: breaks, run: () => chartSettings.patch({ breaks: !breaks }) },
  ];
}

export const axisMenu = (symbol: string, axis: "price" | "time", at: AxisMenuEvent): MenuItem[] => [
  ...(axis === "price" ? priceEntries(symbol, at) : timeEntries(at)),
  { icon: "pengaturan", label: t("Setelan lainnya…"), sep: true, run: () => openChartSettings("skala") },
];
