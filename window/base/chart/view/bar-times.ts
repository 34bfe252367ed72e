import type { Candle } from "../../../../core/studies/records.ts";
import { DAY_SECONDS, secondsOfTime } from "../candle-time.ts";
import { countWhile } from "./numbers.ts";

const SPACING_SAMPLE = 30;
const PARSED_MAX = 20_000;
const WEEK = 7 * DAY_SECONDS;
/** The first Saturday noon of unix time. */
const SATURDAY_NOON = 2.5 * DAY_SECONDS;
/** More than one, since a holiday may make one of them longer. */
const WEEKENDS_SEEN = 4;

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

/**
 * Joins bar positions and unix seconds. Beyond the candles, time goes on bar by bar, and passes over the weekends
 * where the candles do: what is placed there stays in its place when the candles come.
 */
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

/** Bars shorter than a day start anew each midnight, which cuts the last one of H7 short. */
const lengthOf = (start: number, spacing: number) =>
  spacing < DAY_SECONDS ? Math.min(spacing, DAY_SECONDS - (start % DAY_SECONDS)) : spacing;

/** How far apart bars are on the average of a day. */
const stepOf = (spacing: number) => (spacing < DAY_SECONDS ? DAY_SECONDS / Math.ceil(DAY_SECONDS / spacing) : spacing);

interface TradingWeek {
  /** A time at which the market opened after a weekend. */
  opened: number;
  /** For so many seconds of each week it is open. */
  open: number;
}

const ALWAYS_OPEN: TradingWeek = { opened: 0, open: WEEK };

/** Judged by the shortest of the newest weekends. A last candle within a weekend means that the market never closes. */
function tradingWeek(first: number, last: number, spacing: number, gapAt: (time: number) => [number, number]) {
  let week = ALWAYS_OPEN;
  if (spacing > DAY_SECONDS) return week;
  let noon = SATURDAY_NOON + Math.floor((last - 1 - SATURDAY_NOON) / WEEK) * WEEK;
  for (let seen = 0; seen < WEEKENDS_SEEN && noon > first; seen++, noon -= WEEK) {
    const [before, opened] = gapAt(noon);
    const open = WEEK - Math.max(0, opened - before - lengthOf(before, spacing));
    if (seen === 0 || open > week.open) week = { opened, open };
  }
  // If this week is longer than `week.open` already, the weeks before it may all have closed early.
  const lasted = ((last - week.opened) % WEEK) + lengthOf(last, spacing);
  if (lasted <= week.open) return week;
  return lasted < (week.open + WEEK) / 2 ? { ...week, open: lasted } : ALWAYS_OPEN;
}

export function barTimes(candles: readonly Candle[], spacingSec?: number | null): BarTimes {
  const n = candles.length;
  const spacing = spacingSec || measuredSpacing(candles);
  const step = stepOf(spacing);
  const at = (index: number) => secondsOf(candles[index]);
  const barOf = (seconds: number) => countWhile(n, (index) => at(index) <= seconds) - 1;

  let known: TradingWeek | undefined;
  function week(): TradingWeek {
    known ??= tradingWeek(at(0), at(n - 1), spacing, (time) => {
      const bar = barOf(time);
      return [at(bar), at(bar + 1)];
    });
    return known;
  }

  /** Counts only the seconds for which the market is open. */
  function openSeconds(time: number): number {
    const { opened, open } = week();
    const weeks = Math.floor((time - opened) / WEEK);
    return weeks * open + Math.min(open, time - opened - weeks * WEEK);
  }

  function timeOfOpen(seconds: number): number {
    const { opened, open } = week();
    const weeks = Math.floor(seconds / open);
    return opened + weeks * WEEK + seconds - weeks * open;
  }

  function indexOfTime(seconds: number): number {
    if (n === 0) return 0;
    const bar = barOf(seconds);
    if (bar >= 0 && bar < n - 1) return bar + (seconds - at(bar)) / (at(bar + 1) - at(bar));
    const end = bar < 0 ? 0 : n - 1;
    return end + (openSeconds(seconds) - openSeconds(at(end))) / step;
  }

  function timeOfIndex(index: number): number {
    if (n === 0) return 0;
    const bar = Math.floor(index);
    if (bar >= 0 && bar < n - 1) return at(bar) + (index - bar) * (at(bar + 1) - at(bar));
    const end = bar < 0 ? 0 : n - 1;
    return index === end ? at(end) : timeOfOpen(openSeconds(at(end)) + (index - end) * step);
  }

  return { n, spacing, barOf, indexOfTime, timeOfIndex };
}
