/*
 * Sets the bars' moves from open to close against their full ranges, both smoothed over four bars
 * and summed over n, and crosses the ratio with its own smoothed copy.
 */
import { sum } from "../averages.ts";
import { nul, type Series, scratch } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, sub } from "../series.ts";
import type { Study } from "../study.ts";

/** How much of their range the bars keep from open to close. */
export const rvi: Study = {
  id: "rvi",
  short: "RVI",
  category: "momentum",
  aliases: "rvi relative vigor vigour index",
  pane: true,
  digits: 3,
  title: ["n"],
  mt5: true,
  inputs: [period(10)],
  plots: [
    { key: "rvi", kind: "line", color: 3 },
    { key: "signal", kind: "line", color: 1 },
  ],
  levels: () => [0],
  events: ["bull_cross", "bear_cross"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    const kept = sum(smoothed(sub(bars.close, bars.open)), n);
    const range = sum(smoothed(sub(bars.high, bars.low)), n);
    const line = scratch(bars.length);
    // Bars without a range leave a gap, as there is nothing to divide by. With n = 10 the line
    // begins on bar 12: three bars for the smoothing, nine for the sum.
    for (let i = 0; i < line.length; i++) line[i] = range[i] === 0 ? Number.NaN : kept[i] / range[i];
    const signal = smoothed(line);
    return { plots: { rvi: line, signal }, events: crossings(line, signal, "bull_cross", "bear_cross") };
  },
};

/** The last four values, weighted 1-2-2-1. */
function smoothed(x: Series): Series {
  // The first three bars stay without a value. Values 1, 2, 3, 4 give (4 + 6 + 4 + 1) / 6 = 2.5,
  // and a NaN blanks the four results it takes part in.
  const out = nul(x.length);
  for (let i = 3; i < out.length; i++) out[i] = (x[i] + 2 * x[i - 1] + 2 * x[i - 2] + x[i - 3]) / 6;
  return out;
}
