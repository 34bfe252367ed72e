import { DAY_SECONDS, MONTH_LEAST_SECONDS, secondsOfTime, timeOfSeconds } from "../candle-time.ts";
import { isPriceChartKind } from "../kinds/chart-kinds.ts";
import { axisTimeLabel } from "../paint/axis-time-label.ts";
import type { TimeTick } from "../paint/frame.ts";
import type { CandleChartProps } from "../props.ts";
import type { Plot } from "../view/plot.ts";

const HALF_HOUR_MS = 1_800_000;
const LABEL_W = 84;
const LABEL_GAP = 12;
/** Nearer to an edge than this, a label stands beside its bar and not under it. */
const EDGE_PX = 50;
/** Beyond the candles a bar's place is worked out, and may miss the whole number by so little. */
const ROUNDING = 1e-6;
const ROUND_MINUTES = [1, 2, 3, 5, 10, 15, 20, 30, 60, 120, 180, 240, 360, 480, 720, 1440];

export type ChartClock = Pick<CandleChartProps, "timeZone" | "serverOffsetMs">;

/** How far the broker's clock is ahead of UTC, where times are shown on this computer's. */
const aheadOfUtc = ({ timeZone, serverOffsetMs }: ChartClock): number | undefined =>
  timeZone === "local" && typeof serverOffsetMs === "number"
    ? Math.round(serverOffsetMs / HALF_HOUR_MS) * HALF_HOUR_MS
    : undefined;

/** A time of the broker's clock as it is shown: written as if it were UTC. */
export function displayTime(seconds: number, clock: ChartClock): string {
  const ahead = aheadOfUtc(clock);
  if (ahead === undefined) return timeOfSeconds(Math.floor(seconds));
  const instant = seconds * 1000 - ahead;
  return timeOfSeconds(Math.floor(instant / 1000 - new Date(instant).getTimezoneOffset() * 60));
}

/** When a date that is read as times are shown, "2024-06-03", begins on the broker's clock. */
export function startOfDate(date: string, clock: ChartClock): number {
  const ahead = aheadOfUtc(clock);
  return (ahead === undefined ? Date.parse(`${date}T00:00Z`) : Date.parse(`${date}T00:00`) + ahead) / 1000;
}

type BarsShown = Pick<Plot, "bars" | "props">;

/** Days, weeks and months keep the broker's date: west of the broker, their midnight lies on the day before. */
export const barClock = (spacing: number, clock: ChartClock): ChartClock => (spacing < DAY_SECONDS ? clock : {});

const barTime = ({ bars, props }: BarsShown, bar: number): string =>
  displayTime(bars.timeOfIndex(bar), barClock(bars.spacing, props));

/** A bar's time in full, also of a bar beyond the candles. */
export function longTimeLabel(shown: BarsShown, bar: number): string {
  const { mdy, h12 } = shown.props.look ?? {};
  return axisTimeLabel(barTime(shown, bar), shown.bars.spacing, { long: true, mdy, h12 });
}

/** Bars that come by the clock, not by the price or by ticks. */
const isTimed = ({ bars, props }: BarsShown): boolean =>
  !isPriceChartKind(props.kind ?? "candles") && bars.spacing % 60 === 0;

/** The last bar on the plot whose time is known, also of those that have yet to come. Months differ in length. */
function lastTimed(plot: Plot): number {
  const { bars, win } = plot;
  const known = bars.n > 0 && isTimed(plot) && bars.spacing < MONTH_LEAST_SECONDS;
  return known ? Math.ceil(win.right) - 1 : win.last;
}

/** The bars that may get a label, at least `step` apart and the newest first: on round hours where bars allow it. */
function labelledBars(plot: Plot, step: number): number[] {
  const { first } = plot.win;
  const { n, spacing, timeOfIndex, indexOfTime, barOf } = plot.bars;
  const end = lastTimed(plot);
  const every = ROUND_MINUTES.map((minutes) => minutes * 60).find((s) => s % spacing === 0 && s >= step * spacing);
  const found: number[] = [];
  if (!isTimed(plot) || !every) {
    for (let bar = end - (end % step); bar >= first && end >= 0; bar -= step) found.push(bar);
    return found;
  }
  const newest = timeOfIndex(n - 1);
  const ahead = secondsOfTime(barTime(plot, end)) - timeOfIndex(end);
  for (let upTo = end; upTo >= first; ) {
    const round = Math.floor((timeOfIndex(upTo) + ahead) / every) * every - ahead;
    // Where the market was closed at that time, the first bar after it.
    upTo = round > newest ? Math.ceil(indexOfTime(round) - ROUNDING) - 1 : barOf(round - 1);
    if (upTo >= 0 && upTo + 1 >= first) found.push(upTo + 1);
  }
  return found;
}

export function timeTicks(plot: Plot): TimeTick[] {
  const { bars, win, layout, props } = plot;
  const { first } = win;
  const last = lastTimed(plot);
  const shownAt = (bar: number) => barTime(plot, bar);
  const sameDay = last > first && shownAt(first).slice(0, 10) === shownAt(last).slice(0, 10);
  const years = shownAt(first).slice(0, 4) !== shownAt(last).slice(0, 4);
  const options = { sameDay, years, mdy: props.look?.mdy, h12: props.look?.h12 };
  // With a narrower step every other label would be left out, and which ones would change while scrolling.
  const step = Math.max(1, Math.ceil((LABEL_W + LABEL_GAP) / win.slot));

  const ticks: TimeTick[] = [];
  let taken = Infinity;
  const labelled = labelledBars(plot, step);
  for (const [k, bar] of labelled.entries()) {
    const x = win.x(bar);
    if (x < 0 || x > layout.plotW) continue;
    const anchor = x < EDGE_PX ? "left" : x > layout.plotW - EDGE_PX ? "right" : "center";
    const left = x - { left: 0, center: LABEL_W / 2, right: LABEL_W }[anchor];
    // Near an edge, the label that was pushed inwards gives way, so that the others keep their rhythm.
    const crowdsNext = anchor === "right" && win.x(labelled[k + 1] ?? bar - step) + LABEL_W / 2 + LABEL_GAP > left;
    if (crowdsNext || left + LABEL_W + LABEL_GAP > taken + 1e-6) continue;
    taken = left;
    ticks.push({ x, anchor, label: axisTimeLabel(shownAt(bar), bars.spacing, options) });
  }
  return ticks;
}

/** The last candle of an earlier date than this bar's; -1 when there is none. */
export const lastBarOfDayBefore = ({ barOf, timeOfIndex }: Plot["bars"], bar: number): number =>
  barOf(Math.floor(timeOfIndex(bar) / DAY_SECONDS) * DAY_SECONDS - 1);

/** The left edges of the visible bars that begin a date of the broker's calendar. */
export function sessionBreaks({ bars, win }: Plot): number[] {
  const breaks: number[] = [];
  if (bars.spacing >= DAY_SECONDS) return breaks;
  for (let bar = win.last; bar >= win.first; ) {
    bar = Math.min(bar - 1, lastBarOfDayBefore(bars, bar));
    if (bar >= 0 && bar + 1 >= win.first) breaks.unshift(win.x(bar + 1) - win.slot / 2);
  }
  return breaks;
}
