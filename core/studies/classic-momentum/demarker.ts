/*
 * Splits each step between neighbouring bars into a higher high and a lower low, averages both
 * over n bars and plots the first as a share of their sum.
 */
import { sma2 } from "../averages.ts";
import { scratch } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** The share of new highs in all that the bars reached beyond the ones before them. */
export const demarker: Study = {
  id: "demarker",
  short: "DeM",
  category: "momentum",
  aliases: "demarker dem",
  pane: true,
  digits: 3,
  title: ["n"],
  mt5: true,
  range: [0, 1],
  inputs: [period(14)],
  plots: [{ key: "dem", kind: "line", color: 2 }],
  levels: () => [0.7, 0.3],
  events: ["overbought", "oversold"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low } = bars;
    const n = N(inputs, "n");
    const rise = scratch(bars.length);
    const fall = scratch(bars.length);
    // The first bar has no predecessor. NaN keeps it out of the averages, so with n = 14 the line
    // begins on bar 14; a 0 would count as a bar without movement.
    rise[0] = fall[0] = Number.NaN;
    for (let i = 1; i < bars.length; i++) {
      rise[i] = Math.max(0, high[i] - high[i - 1]);
      fall[i] = Math.max(0, low[i - 1] - low[i]);
    }
    const buying = sma2(rise, n);
    const selling = sma2(fall, n);
    const line = scratch(bars.length);
    for (let i = 0; i < line.length; i++) {
      const both = buying[i] + selling[i];
      // Average rises of 3 against falls of 1 give 3 / 4 = 0.75. With neither, the middle stands
      // in for 0 / 0.
      line[i] = both === 0 ? 0.5 : buying[i] / both;
    }
    const events = merged(crossings(line, 0.7, "overbought", null), crossings(line, 0.3, null, "oversold"));
    return { plots: { dem: line }, events };
  },
};
