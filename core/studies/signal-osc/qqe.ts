/*
 * Smooths the RSI of the closes, measures its usual step from bar to bar, and keeps one stop below
 * and one above it at a multiple of that step. The scan carries both stops and the trend from bar
 * to bar, and the trend picks the stop that goes into the trail. Events come from the RSI crossing
 * that trail and crossing 50.
 */
import { ema2, rsiOf } from "../averages.ts";
import { nul, scratch } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import { scan } from "../replay.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** A smoothed RSI and a trailing stop of its own. */
export const qqe: Study = {
  id: "qqe",
  short: "QQE",
  category: "momentum",
  aliases: "qqe quantitative qualitative estimation mod rsi",
  pane: true,
  digits: 2,
  title: ["n", "smooth", "factor"],
  range: [0, 100],
  inputs: [period(14), period(5, "smooth"), float("factor", 4.238, 0.5, 10, 0.001)],
  plots: [
    { key: "rsi", kind: "line", color: 0, width: 1.5 },
    { key: "trail", kind: "line", color: 1, dash: 1 },
  ],
  levels: () => [50],
  events: ["bull_cross", "bear_cross", "above_50", "below_50"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    const factor = F(inputs, "factor");
    const rsi = ema2(rsiOf(bars.close, n), N(inputs, "smooth"));
    const change = scratch(bars.length);
    // No step leads to the first bar, and the loop starts at 1, so this slot has to be marked as
    // missing here.
    change[0] = Number.NaN;
    for (let i = 1; i < change.length; i++) change[i] = Math.abs(rsi[i] - rsi[i - 1]);
    // An exponential average over 2n - 1 bars gives the newest value a weight of 1 / n: 1 / 14 for
    // 27 bars.
    const usual = ema2(ema2(change, 2 * n - 1), 2 * n - 1);

    const trail = nul(bars.length);
    // Both stops trail all the time; the trend tells which of them holds.
    scan(1, bars.length, { below: Number.NaN, above: Number.NaN, rising: true }, (i, state) => {
      if (Number.isNaN(usual[i])) return;
      const now = rsi[i];
      const before = rsi[i - 1];
      const { below, above } = state;
      // The trend is judged by the stops of the bar before, so this must come before they move.
      // While they are still NaN, both tests fail and the trend stays rising.
      if (before <= above && now > above) state.rising = true;
      else if (before >= below && now < below) state.rising = false;
      state.below = now - factor * usual[i];
      state.above = now + factor * usual[i];
      // A stop may only tighten while the RSI was beyond it on both bars; otherwise it starts anew
      // at its distance.
      if (before > below && now > below) state.below = Math.max(below, state.below);
      if (before < above && now < above) state.above = Math.min(above, state.above);
      trail[i] = state.rising ? state.below : state.above;
    });
    const events = merged(
      crossings(rsi, trail, "bull_cross", "bear_cross"),
      crossings(rsi, 50, "above_50", "below_50"),
    );
    return { plots: { rsi, trail }, events };
  },
};
