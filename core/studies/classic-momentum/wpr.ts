/*
 * Measures how far the close lies below the highest high of the window, as a share of the window's
 * whole range, and marks where it rises past -20 or falls past -80.
 */
import { type Bars, nul, type Prices, type Series } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, merged, rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** Where the close lies in the range of the last n bars: 0 at its top, -100 at its bottom. */
export const wpr: Study = {
  id: "wpr",
  short: "%R",
  category: "momentum",
  aliases: "williams %r wpr percent range",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  range: [-100, 0],
  inputs: [period(14)],
  plots: [{ key: "wpr", kind: "line", color: 4 }],
  levels: () => [-20, -80],
  events: ["overbought", "oversold"],
  updates: "tail",
  compute(bars, inputs) {
    const line = wprOf(bars, N(inputs, "n"));
    const events = merged(crossings(line, -20, "overbought", null), crossings(line, -80, null, "oversold"));
    return { plots: { wpr: line }, events };
  },
};

export function wprOf(bars: Bars<Prices>, n: number): Series {
  const { close } = bars;
  const highest = rolling(bars.high, n, true);
  const lowest = rolling(bars.low, n, false);
  const line = nul(bars.length);
  // Earlier bars lack a full window and keep no value.
  for (let i = n - 1; i < line.length; i++) {
    const range = highest[i] - lowest[i];
    // A window without a range counts as its middle. With n = 2, flat bars at 2, 2, 1, 4 give -50,
    // then (1 - 2) / 1 * 100 = -100, then 0 for a close at the top.
    line[i] = range === 0 ? -50 : ((close[i] - highest[i]) / range) * 100;
  }
  return line;
}
