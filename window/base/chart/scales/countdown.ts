/*
 * Writes how long the newest bar still has to run. The bar's end comes from the caller's function
 * if there is one, otherwise from the spacing, and the rest is turned into text.
 */
import { t } from "../../../../shared/i18n/t.ts";
import { countdownText } from "../../clocks.ts";
import { DAY_SECONDS, MONTH_LEAST_SECONDS } from "../candle-time.ts";
import type { BarTimes } from "../view/bar-times.ts";

function barCountdownText(seconds: number): string {
  if (seconds >= DAY_SECONDS) {
    return t("{d}h {h}j", { d: Math.floor(seconds / DAY_SECONDS), h: Math.floor((seconds % DAY_SECONDS) / 3600) });
  }
  const clock = countdownText(seconds * 1000);
  // Under an hour the leading "00:" is cut off: 3535 seconds read 58:55.
  return seconds >= 3600 ? clock : clock.slice("00:".length);
}

/**
 * Months differ in length, so their end is the first of the next month; Date.UTC carries December
 * over into January.
 */
function endOfBar(start: number, spacing: number): number {
  if (spacing < MONTH_LEAST_SECONDS) return start + spacing;
  const date = new Date(start * 1000);
  return Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1) / 1000;
}

/** The time until the newest bar closes; null when it isn't forming at `now`, a time of the broker's clock. */
export function barCountdown(bars: BarTimes, now: number, barEnd?: ((start: number) => number) | null): string | null {
  if (bars.n < 2) return null;
  const start = bars.timeOfIndex(bars.n - 1);
  const end = barEnd ? barEnd(start) : endOfBar(start, bars.spacing);
  return now >= start && now < end ? barCountdownText(end - now) : null;
}
