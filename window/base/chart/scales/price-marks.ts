/*
 * Collects the muted price lines that the look asks for: the previous day's close, the visible
 * extremes and the ask. Each is left out when its price can't be told.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { DAY_SECONDS } from "../candle-time.ts";
import type { PriceMark } from "../paint/look.ts";
import type { Plot } from "../view/plot.ts";
import { lastBarOfDayBefore } from "./time-axis.ts";

export function priceMarks({ props: { look = {}, candles }, bars, win, extremes }: Plot): PriceMark[] {
  const marks: PriceMark[] = [];
  const mark = (price: number, label: string) => marks.push({ price, label, tone: "muted" });
  if (look.prevClose && bars.n > 1 && bars.spacing < DAY_SECONDS) {
    // A negative index means that the candles hold no earlier day.
    const yesterday = lastBarOfDayBefore(bars, bars.n - 1);
    if (yesterday >= 0) mark(candles[yesterday].close, t("Tutup kemarin"));
  }
  // A single visible bar gets no such marks.
  if (look.highLow && extremes && win.last > win.first) {
    mark(extremes.hi, t("Tertinggi"));
    mark(extremes.lo, t("Terendah"));
  }
  if (look.ask && look.ask > 0) mark(look.ask, "Ask");
  return marks;
}
