/*
 * Smooths the source price three times, takes the percentage change of the result from one bar to
 * the next and follows it with an exponential signal line. Events mark the line crossing zero and
 * crossing its signal.
 */
import { ema2 } from "../averages.ts";
import { scratch, source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings, later, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** By how many percent a triple exponential average moves from bar to bar. */
export const trix: Study = {
  id: "trix",
  short: "TRIX",
  category: "momentum",
  aliases: "trix triple exponential rate",
  pane: true,
  digits: 4,
  title: ["n"],
  inputs: [period(15), period(9, "signal"), src],
  plots: [
    { key: "trix", kind: "line", color: 0 },
    { key: "signal", kind: "line", color: 1, dash: 1 },
  ],
  levels: () => [0],
  events: ["zero_up", "zero_down", "bull_cross", "bear_cross"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    // Each pass starts only once the one inside it has values, so the third begins on bar 3 * (n -
    // 1).
    const average = ema2(ema2(ema2(source(bars, inputs.src), n), n), n);
    const before = later(average, 1);
    const line = scratch(bars.length);
    for (let i = 0; i < line.length; i++) {
      // A previous average of 0 leaves a gap. From 2 to 3 the line shows 100 * 1 / 2 = 50.
      line[i] = before[i] === 0 ? Number.NaN : (100 * (average[i] - before[i])) / before[i];
    }
    const signal = ema2(line, N(inputs, "signal"));
    const events = merged(
      crossings(line, 0, "zero_up", "zero_down"),
      crossings(line, signal, "bull_cross", "bear_cross"),
    );
    return { plots: { trix: line, signal }, events };
  },
};
