/*
 * Gathers the open, high, low and close of the running period bar by bar and, when the next period
 * begins, turns them into its levels with `pivotLevels`. One state object holds both the prices
 * being gathered and the levels in force. The plots are written during the scan; the lines are
 * made afterwards from what the state holds at the end, so they show the last period alone.
 */
import { nul } from "../bars.ts";
import { select } from "../inputs.ts";
import { daysOf, periodOf } from "../periods.ts";
import type { StudyHLine } from "../records.ts";
import { scan } from "../replay.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";
import { PIVOT_KEYS, type PivotKind, pivotLevels } from "./pivot-levels.ts";

/** The levels that the day, week or month before gives the running one. */
export const pivots: Study = {
  id: "pivots",
  short: "Pivot",
  category: "levels",
  popular: true,
  aliases: "pivot points pp r1 s1 r2 s2 classic fibonacci camarilla woodie demark floor",
  pane: false,
  digits: "price",
  title: ["kind", "per"],
  inputs: [
    select("kind", "classic", ["classic", "fibonacci", "camarilla", "woodie", "demark"]),
    select("per", "day", ["day", "week", "month"]),
  ],
  plots: [
    { key: "r3", kind: "line", color: 1, width: 1, dash: 2 },
    { key: "r2", kind: "line", color: 1, width: 1, dash: 1 },
    { key: "r1", kind: "line", color: 1, width: 1 },
    { key: "p", kind: "line", color: 4, width: 1.5 },
    { key: "s1", kind: "line", color: 0, width: 1 },
    { key: "s2", kind: "line", color: 0, width: 1, dash: 1 },
    { key: "s3", kind: "line", color: 0, width: 1, dash: 2 },
  ],
  // Two periods are needed: the running one and the one before, which gives the levels.
  days: ({ per }) => 2 * daysOf(per),
  events: ["above_r1", "below_s1", "above_p", "below_p"],
  updates: "tail",
  compute(bars, inputs) {
    const { candles, open, high, low, close } = bars;
    const kind = inputs.kind as PivotKind;
    const none = Number.NaN;
    const plots = Object.fromEntries(PIVOT_KEYS.map((key) => [key, nul(bars.length)]));
    // NaN equals nothing, so the very first bar already counts as a new period. The levels worked
    // out from these NaN prices are NaN as well.
    const state = {
      ...{ period: none, start: 0, open: none, high: none, low: none, close: none },
      ...{ p: none, r1: none, s1: none, r2: none, s2: none, r3: none, s3: none },
    };
    scan(0, bars.length, state, (i, now) => {
      const running = periodOf(candles[i].time, inputs.per);
      if (running !== now.period) {
        // Nothing is known before the first period, so it gets no levels. The gap at a period's first bar keeps its
        // lines apart from those of the period before.
        Object.assign(now, pivotLevels(kind, now, open[i]));
        // This must follow the levels, which still read the finished period's prices from the same
        // object.
        Object.assign(now, { period: running, start: i, open: open[i], high: high[i], low: low[i], close: close[i] });
        return;
      }
      // These prices are for the next period; the levels in force don't change until then.
      now.high = Math.max(now.high, high[i]);
      now.low = Math.min(now.low, low[i]);
      now.close = close[i];
      for (const key of PIVOT_KEYS) plots[key][i] = now[key];
    });

    // The filter drops levels that the kind lacks, and it leaves no lines at all while the first
    // period runs or when there are no bars.
    const hlines: StudyHLine[] = PIVOT_KEYS.filter((key) => !Number.isNaN(state[key])).map((key) => ({
      v: state[key],
      i1: state.start,
      i2: null,
      tone: pivots.plots.find((plot) => plot.key === key)!.color,
      text: key.toUpperCase(),
      dash: 0,
    }));
    // Events on the same bar keep the order of these lists, so R1 and S1 are told before P. A null
    // leaves that direction untold.
    const events = merged(
      crossings(close, plots.r1, "above_r1", null),
      crossings(close, plots.s1, null, "below_s1"),
      crossings(close, plots.p, "above_p", "below_p"),
    );
    return { plots, events, draw: { hlines } };
  },
};
