/*
 * Fills one translated text with the title, the candle counts, the drawings and the newest prices.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import type { Plot } from "./plot.ts";

/** The chart in words, for a screen reader. */
export function describeChart({ props, win, shown }: Plot, layers: string): string {
  // Taken from the end of the whole list, not of the window, so scrolling back doesn't change it.
  // An empty list gives dashes.
  const newest = shown.at(-1);
  return t(
    "Grafik candlestick {title}, {shown} dari {n} candle tampil{drawings}. Terakhir: buka {open}, tutup {close}. Panah kiri dan kanan menggeser, panah atas dan bawah untuk zoom, Shift dengan panah kiri atau kanan membaca tiap candle, Home atau Alt+R kembali ke candle terbaru.",
    {
      title: props.title,
      shown: Math.max(0, win.last - win.first + 1),
      n: shown.length,
      drawings: layers,
      open: newest ? formatNumber(newest.open, props.digits) : "-",
      close: newest ? formatNumber(newest.close, props.digits) : "-",
    },
  );
}
