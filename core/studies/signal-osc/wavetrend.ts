/*
 * Divides the typical price's distance from its average by the usual size of that distance, then
 * smooths the ratio into one line and averages that into a slower one. Crossings of the two lines
 * are the events, and those beyond the outer bounds are told a second time under a key of their
 * own.
 */
import { ema2, sma2 } from "../averages.ts";
import { scratch, typical } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import type { StudyEvent } from "../records.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** How far the price is from its average, measured by how far it usually is. */
export const wavetrend: Study = {
  id: "wavetrend",
  short: "WaveTrend",
  category: "momentum",
  aliases: "wavetrend wave trend wt varnelo oscillator",
  pane: true,
  digits: 2,
  title: ["ch", "avg"],
  inputs: [period(10, "ch"), period(21, "avg"), float("ob", 53, 0, 200, 1), float("os", -53, -200, 0, 1)],
  plots: [
    { key: "wt1", kind: "line", color: 3 },
    { key: "wt2", kind: "line", color: 1, dash: 1 },
  ],
  levels: (inputs) => [F(inputs, "ob"), 0, F(inputs, "os")],
  events: ["bull_cross", "bear_cross", "bull_cross_os", "bear_cross_ob"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "ch");
    const price = typical(bars);
    const average = ema2(price, n);
    const distance = scratch(bars.length);
    for (let i = 0; i < distance.length; i++) distance[i] = Math.abs(price[i] - average[i]);
    const usual = ema2(distance, n);
    const share = scratch(bars.length);
    for (let i = 0; i < share.length; i++) {
      // In a flat market both values are rounding errors, and their ratio would be a false signal.
      const flat = usual[i] <= Math.abs(price[i]) * 1e-12;
      // With ch = 2 and typical prices 3, 9, 8 the average is 6, then 7.333, so the distances are
      // 3 and 0.667 and their average 1.833. The last share is 0.667 / (0.015 * 1.833), about
      // 24.24.
      share[i] = flat ? Number.NaN : (price[i] - average[i]) / (0.015 * usual[i]);
    }
    // ema2 passes over the missing shares of flat bars and goes on from its last value, so those
    // bars have no line and no crossing.
    const wt1 = ema2(share, N(inputs, "avg"));
    const wt2 = sma2(wt1, 4);

    const crosses = crossings(wt1, wt2, "bull_cross", "bear_cross");
    // Filled in the order of the crosses, which merged relies on. On one bar the plain cross stays
    // ahead of its extreme twin.
    const extremes: StudyEvent[] = [];
    for (const { i, key } of crosses) {
      if (key === "bull_cross" && wt1[i] < F(inputs, "os")) extremes.push({ i, key: "bull_cross_os" });
      if (key === "bear_cross" && wt1[i] > F(inputs, "ob")) extremes.push({ i, key: "bear_cross_ob" });
    }
    return { plots: { wt1, wt2 }, events: merged(crosses, extremes) };
  },
};
