/*
 * Turns the chart's view into the answer that AI callers read, shared by the view operations and
 * the screen state. Optional parts are left out when they don't apply: the note on several charts
 * needs more than one, and the settling note needs a chart that is loading.
 */
import type { ChartViewAnswer } from "../../../shared/chart-view.ts";
import type { ChartView } from "../../market/handles/chart-view.ts";

/** To the second, as all times on the broker's clock. */
const iso = (seconds: number) => new Date(Math.round(seconds) * 1000).toISOString().replace(".000Z", "Z");

export const SETTLING = {
  settling: true,
  settling_note: "The chart is still loading; call get_chart_view in a moment for the visible range.",
} as const;

/**
 * Both forms of a time are rounded alike, so they agree: 86400.4 gives 86400 and
 * "1970-01-02T00:00:00Z". Without a range `visible` is null.
 */
export function chartViewAnswer({ symbol, name, timeframe, range, loading, charts }: ChartView): ChartViewAnswer {
  return {
    symbol: symbol ?? name,
    timeframe,
    visible: range
      ? { from: iso(range.from), to: iso(range.to), from_unix: Math.round(range.from), to_unix: Math.round(range.to) }
      : null,
    ...(charts > 1 && {
      charts_side_by_side: charts,
      note: "Several charts are side by side: this is the active one.",
    }),
    ...(loading && SETTLING),
  };
}
