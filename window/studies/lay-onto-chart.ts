import type { Candle, StudyDraw } from "../../core/studies/records.ts";
import { secondsOfTime } from "../base/chart/candle-time.ts";
import type { StudyView } from "../base/chart/study-view.ts";

/*
 * What must always hold: a chart's bar shows nothing that wasn't final by its end. A bar of the other timeframe closes
 * when the next one opens, so the newest of them is never shown.
 */

function pairBars(chartBars: readonly Candle[], ownBars: readonly Candle[], chartBarSeconds: number) {
  const opens = chartBars.map((bar) => secondsOfTime(bar.time));
  const closes = ownBars.slice(1).map((bar) => secondsOfTime(bar.time));
  /** For each of the other bars that has closed: the chart's bar during which it did. */
  const closedIn: number[] = [];
  /** For each of the chart's bars: the newest of the others that had closed by its end, or -1. */
  const latest = opens.map((open, bar) => {
    const end = opens[bar + 1] ?? open + chartBarSeconds;
    while (closedIn.length < closes.length && closes[closedIn.length] <= end) closedIn.push(bar);
    return closedIn.length - 1;
  });
  return { closedIn, latest };
}

/** A view that was computed on `ownBars`, told by the chart's bars. */
export function layOntoChart(
  view: StudyView,
  chartBars: readonly Candle[],
  ownBars: readonly Candle[],
  chartBarSeconds: number,
): StudyView {
  const { closedIn, latest } = pairBars(chartBars, ownBars, chartBarSeconds);
  const lay = <T>(values: readonly T[]) => latest.map((own) => values[own] ?? null);
  const barOf = (own: number | null) => (own === null ? null : (closedIn.at(own) ?? null));
  const points = <T extends { i: number }>(items?: readonly T[]) =>
    items?.filter(({ i }) => i < closedIn.length).map((item) => ({ ...item, i: closedIn[item.i] }));
  const spans = <T extends { i1: number; i2: number | null }>(items?: readonly T[]) =>
    items
      ?.filter(({ i1 }) => i1 < closedIn.length)
      .map((item) => ({ ...item, i1: closedIn[item.i1], i2: barOf(item.i2) }));

  const layDraw = ({ lineTones, bg, marks, boxes, hlines, profiles, clouds, profile }: StudyDraw): StudyDraw => ({
    lineTones: lineTones && Object.fromEntries(Object.entries(lineTones).map(([key, tones]) => [key, lay(tones)])),
    bg: bg && lay(bg),
    marks: points(marks),
    boxes: spans(boxes),
    hlines: spans(hlines),
    profiles: spans(profiles)?.map((item) => ({ ...item, i2: item.i2 ?? chartBars.length - 1 })),
    clouds,
    profile,
  });

  const { plots, fill, tone, draw, events } = view;
  return {
    ...view,
    plots: plots.map((plot) => ({ ...plot, values: lay(plot.values) })),
    fill: fill && { ...fill, upper: lay(fill.upper), lower: lay(fill.lower) },
    tone: tone && lay(tone).map((value) => value ?? 1),
    draw: draw && layDraw(draw),
    events: points(events),
  };
}
