import { monthShort } from "../../format.ts";
import { DAY_SECONDS, MONTH_LEAST_SECONDS } from "../candle-time.ts";

interface TimeLabelOptions {
  /** For the crosshair and the legend: never without the date, and the year in full. */
  long?: boolean;
  /** All visible bars are of one day: the clock is enough. */
  sameDay?: boolean;
  /** The visible bars are of several years: a day alone could be of any. */
  years?: boolean;
  mdy?: boolean;
  h12?: boolean;
}

/** A bar's time, as exact as bars of that length need it. The digits are shown as they stand in the text. */
export function axisTimeLabel(isoTime: string, barSeconds: number, options: TimeLabelOptions = {}): string {
  const parts = /^(\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d)(:\d\d)?/.exec(isoTime);
  if (!parts) return isoTime;
  const [, fullYear, month, day, hour, minute, seconds = ""] = parts;
  const { long, sameDay, years, mdy, h12 } = options;

  if (barSeconds >= DAY_SECONDS) {
    const name = monthShort(Number(month) - 1);
    const year = long ? fullYear : fullYear.slice(2);
    if (barSeconds >= MONTH_LEAST_SECONDS) return `${name} ${year}`;
    return barSeconds >= 6 * DAY_SECONDS || long || years ? `${Number(day)} ${name} ${year}` : `${Number(day)} ${name}`;
  }

  const rest = minute + (barSeconds < 60 ? seconds : "");
  const clock = h12 ? `${Number(hour) % 12 || 12}:${rest} ${Number(hour) < 12 ? "AM" : "PM"}` : `${hour}:${rest}`;
  if (sameDay && !long) return clock;
  return `${mdy ? `${month}/${day}` : `${day}/${month}`} ${clock}`;
}
