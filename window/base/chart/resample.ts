import type { Candle } from "../../../core/studies/records.ts";
import { DAY_SECONDS, secondsOfTime, timeOfSeconds } from "./candle-time.ts";
import type { TimeframeInfo } from "./timeframes.ts";

// All times here are seconds of the broker's clock, read as if it were UTC.
/** 4 January 1970, where the weeks are counted from. */
const FIRST_SUNDAY = 3 * DAY_SECONDS;

const floorTo = (value: number, step: number) => Math.floor(value / step) * step;
const secondsOf = (candle: Candle) => secondsOfTime(candle.time);

/** Counted from January of year 0. */
function monthOf(time: number): number {
  const date = new Date(time * 1000);
  return date.getUTCFullYear() * 12 + date.getUTCMonth();
}
const monthStart = (month: number) => Date.UTC(Math.floor(month / 12), month % 12) / 1000;

/** When the bar that holds `time` began. Bars shorter than a day start anew each midnight. */
export function timeframeBucket({ unit, n, seconds }: TimeframeInfo, time: number): number {
  if (unit === "MN") return monthStart(floorTo(monthOf(time), n));
  if (unit === "W") return FIRST_SUNDAY + floorTo(time - FIRST_SUNDAY, seconds);
  if (unit === "D") return floorTo(time, seconds);
  const midnight = floorTo(time, DAY_SECONDS);
  return midnight + floorTo(time - midnight, seconds);
}

/** When the bar that began at `start` ends; midnight cuts the day's last bar short. */
export function timeframeBarEnd({ unit, n, seconds }: TimeframeInfo, start: number): number {
  if (unit === "MN") return monthStart(monthOf(start) + n);
  return seconds < DAY_SECONDS ? Math.min(start + seconds, floorTo(start, DAY_SECONDS) + DAY_SECONDS) : start + seconds;
}

/** Candles of `info.base` joined into bars of the timeframe. Where there are no candles there is no bar. */
export function resampleCandles(candles: readonly Candle[], info: TimeframeInfo): readonly Candle[] {
  if (info.factor === 1) return candles;
  const bars: Candle[] = [];
  let bar: Candle | undefined;
  let barStart = 0;
  for (const candle of candles) {
    const start = timeframeBucket(info, secondsOf(candle));
    if (bar && start === barStart) {
      bar.high = Math.max(bar.high, candle.high);
      bar.low = Math.min(bar.low, candle.low);
      bar.close = candle.close;
      bar.tick_volume += candle.tick_volume;
    } else {
      barStart = start;
      bar = { ...candle, time: timeOfSeconds(start) };
      bars.push(bar);
    }
  }
  return bars;
}

/**
 * What `resampleCandles` gives for `candles`, when `bars` were joined from a list with the same first `same` candles.
 * Only the bars from there on are joined again; those before stay the objects that they are.
 */
export function resampleTail(
  bars: readonly Candle[],
  candles: readonly Candle[],
  same: number,
  info: TimeframeInfo,
): readonly Candle[] {
  if (info.factor === 1 || same === 0) return resampleCandles(candles, info);
  const start = timeframeBucket(info, secondsOf(candles[same - 1]));
  const countBefore = (list: readonly Candle[]) => list.findLastIndex((candle) => secondsOf(candle) < start) + 1;
  return bars.slice(0, countBefore(bars)).concat(resampleCandles(candles.slice(countBefore(candles)), info));
}
