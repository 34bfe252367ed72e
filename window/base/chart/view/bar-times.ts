import type { Candle } from "../../../../core/studies/records.ts";
import { DAY_SECONDS, secondsOfTime } from "../candle-time.ts";
import { countWhile, within } from "./numbers.ts";

const SPACING_SAMPLE = 30;
const PARSED_MAX = 20_000;
const WEEK = 7 * DAY_SECONDS;
/** More than one, since a holiday may make one of them shorter. */
const WEEKS_SEEN = 4;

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

/** Counts a market's bars by time, also beyond the candles that it was made from. */
export interface Calendar {
  /** How long a bar lasts, on the average of a day. */
  step: number;
  barsAt: (seconds: number) => number;
  timeAt: (bars: number) => number;
}

/**
 * Joins bar positions and unix seconds. Beyond the candles, time goes on bar by bar, and passes over whatever hours the
 * market is closed: what is placed there stays in its place when the candles come.
 */
export interface BarTimes {
  n: number;
  spacing: number;
  /** The last candle at or before that time; -1 before the first. */
  barOf: (seconds: number) => number;
  /** The same, also for a bar that has yet to come or to be loaded. What happened at a moment stands on this one. */
  barAt: (seconds: number) => number;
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

const lastBarAt = (candles: readonly Candle[], seconds: number) =>
  countWhile(candles.length, (index) => secondsOf(candles[index]) <= seconds) - 1;

/** Beyond these candles, each week is like the fullest of the newest. With less than a week of them, nothing closes. */
export function calendarOf(candles: readonly Candle[], spacing: number): Calendar {
  const step = stepOf(spacing);
  const at = (index: number) => secondsOf(candles[index]);
  const [first, last] = [at(0), at(candles.length - 1)];
  function counted(seconds: number): number {
    const bar = lastBarAt(candles, seconds);
    return bar + Math.min(1, (seconds - at(bar)) / lengthOf(at(bar), spacing));
  }
  function timeOfCounted(bars: number): number {
    const bar = Math.floor(bars);
    return at(bar) + (bars - bar) * lengthOf(at(bar), spacing);
  }

  let week: { start: number; before: number; bars: number } | undefined;
  for (let k = 1; k <= WEEKS_SEEN && spacing <= DAY_SECONDS; k++) {
    const start = last + lengthOf(last, spacing) - k * WEEK;
    if (start < first) break;
    const before = counted(start);
    const bars = counted(start + WEEK) - before;
    if (!week || bars > week.bars) week = { start, before, bars };
  }

  function likeThatWeek(seconds: number): number {
    if (!week) return seconds / step;
    const weeks = Math.floor((seconds - week.start) / WEEK);
    return weeks * week.bars + counted(seconds - weeks * WEEK);
  }
  function timeLikeThatWeek(bars: number): number {
    if (!week) return bars * step;
    const weeks = Math.floor((bars - week.before) / week.bars);
    return timeOfCounted(bars - weeks * week.bars) + weeks * WEEK;
  }

  function barsAt(seconds: number): number {
    if (seconds >= first && seconds <= last) return counted(seconds);
    const [end, endTime] = seconds < first ? [0, first] : [candles.length - 1, last];
    return end + likeThatWeek(seconds) - likeThatWeek(endTime);
  }
  function timeAt(bars: number): number {
    if (bars >= 0 && bars <= candles.length - 1) return timeOfCounted(bars);
    const [end, endTime] = bars < 0 ? [0, first] : [candles.length - 1, last];
    return timeLikeThatWeek(likeThatWeek(endTime) + bars - end);
  }
  return { step, barsAt, timeAt };
}

/**
 * `calendar` tells from hours of the same market when that is open: where these candles are few, and within each of
 * them. A time has its place in a bar by how much of the bar's trading is over, so that a line lies at the same price on
 * every timeframe: Friday's last hour is at the end of Friday's bar, not at the start of a long way to Monday.
 */
export function barTimes(candles: readonly Candle[], spacingSec?: number | null, calendar?: Calendar): BarTimes {
  const n = candles.length;
  const spacing = spacingSec || measuredSpacing(candles);
  const at = (index: number) => secondsOf(candles[index]);
  const barOf = (seconds: number) => lastBarAt(candles, seconds);

  let known: { bars: Calendar; older: number; newer: number } | undefined;
  /** What counts the bars before these and after them, and with how many of its own each of them goes. */
  function beyond() {
    if (known) return known;
    if (!calendar || spacing > calendar.step) known = { bars: calendarOf(candles, spacing), older: 1, newer: 1 };
    else {
      // Bars of seconds or ticks leave out quiet times. By their average, a line from before them is where it is on any
      // other chart once it reaches the newest.
      const average = (calendar.barsAt(at(n - 1)) - calendar.barsAt(at(0))) / (n - 1);
      const newer = stepOf(spacing) / calendar.step;
      known = { bars: calendar, older: average || newer, newer };
    }
    return known;
  }

  function barAt(seconds: number): number {
    if (n === 0) return 0;
    const bar = barOf(seconds);
    if (bar >= 0 && bar < n - 1) return bar;
    const end = bar < 0 ? 0 : n - 1;
    const { bars, older, newer } = beyond();
    return end + Math.floor((bars.barsAt(seconds) - bars.barsAt(at(end))) / (bar < 0 ? older : newer));
  }
  function startOf(bar: number): number {
    if (bar >= 0 && bar < n) return at(bar);
    const end = bar < 0 ? 0 : n - 1;
    const { bars, older, newer } = beyond();
    return bars.timeAt(bars.barsAt(at(end)) + (bar - end) * (bar < 0 ? older : newer));
  }
  /** Where a bar's trading begins and ends, on a scale that stands still while the market is closed. */
  function tradingIn(bar: number) {
    const [start, end] = [startOf(bar), startOf(bar + 1)];
    const [from, to] = calendar ? [calendar.barsAt(start), calendar.barsAt(end)] : [0, 0];
    if (calendar && from < to) return { from, to, ...calendar };
    // Nobody knows its hours, or it was traded when the market is closed in other weeks.
    const same = (seconds: number) => seconds;
    return { from: start, to: Math.min(end, start + lengthOf(start, spacing)), barsAt: same, timeAt: same };
  }

  function indexOfTime(seconds: number): number {
    if (n === 0) return 0;
    const bar = barAt(seconds);
    if (seconds === startOf(bar)) return bar;
    const { from, to, barsAt } = tradingIn(bar);
    return bar + within((barsAt(seconds) - from) / (to - from), 0, 1);
  }

  function timeOfIndex(index: number): number {
    if (n === 0) return 0;
    const bar = Math.floor(index);
    if (index === bar && bar >= 0 && bar < n) return at(bar);
    const { from, to, timeAt } = tradingIn(bar);
    const seconds = index === bar ? startOf(bar) : timeAt(from + (index - bar) * (to - from));
    // A minute is no round part of an hour's bar.
    return Math.round(seconds * 1000) / 1000;
  }

  return { n, spacing, barOf, barAt, indexOfTime, timeOfIndex };
}
