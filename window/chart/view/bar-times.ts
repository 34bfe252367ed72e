import type { Candle } from "../../../core/studies/records.ts";
import { secondsOfTime } from "../candle-time.ts";
import { countWhile } from "./numbers.ts";

const SPACING_SAMPLE = 30;
const PARSED_MAX = 20_000;

// Times are read when they are asked for, never for a whole list: a search touches a handful of 50,000.
const parsed = new Map<string, number>();

export function secondsOf({ time }: Candle): number {
  let seconds = parsed.get(time);
  if (seconds === undefined) {
    if (parsed.size >= PARSED_MAX) parsed.clear();
    seconds = secondsOfTime(time);
    parsed.set(time, seconds);
  }
  return seconds;
}

/** Joins bar positions and unix seconds. Beyond the candles, time goes on by `spacing` a bar. */
export interface BarTimes {
  n: number;
  spacing: number;
  /** The last candle at or before that time; -1 before the first. */
  barOf: (seconds: number) => number;
  indexOfTime: (seconds: number) => number;
  timeOfIndex: (index: number) => number;
}

function measuredSpacing(candles: readonly Candle[]): number {
  let least = Infinity;
  for (let i = 1; i < Math.min(candles.length, SPACING_SAMPLE); i++) {
    // Tick bars may share a second.
    const gap = secondsOf(candles[i]) - secondsOf(candles[i - 1]);
    if (gap > 0 && gap < least) least = gap;
  }
  return least === Infinity ? 3600 : least;
}

export function barTimes(candles: readonly Candle[], spacingSec?: number | null): BarTimes {
  const n = candles.length;
  const spacing = spacingSec || measuredSpacing(candles);
  const at = (index: number) => secondsOf(candles[index]);
  const barOf = (seconds: number) => countWhile(n, (index) => at(index) <= seconds) - 1;

  function indexOfTime(seconds: number): number {
    if (n === 0) return 0;
    const bar = barOf(seconds);
    if (bar < 0) return (seconds - at(0)) / spacing;
    return bar + (seconds - at(bar)) / (bar === n - 1 ? spacing : at(bar + 1) - at(bar));
  }

  function timeOfIndex(index: number): number {
    if (n === 0) return 0;
    if (index >= n - 1) return at(n - 1) + (index - (n - 1)) * spacing;
    if (index <= 0) return at(0) + index * spacing;
    const bar = Math.floor(index);
    return at(bar) + (index - bar) * (at(bar + 1) - at(bar));
  }

  return { n, spacing, barOf, indexOfTime, timeOfIndex };
}
