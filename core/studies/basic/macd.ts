/*
 * Takes the slow exponential average from the fast one, smooths the difference into a signal line
 * and shows the gap between the two as a histogram. Each stage works on the one before, so the
 * signal averages the difference and not the prices. With averages of 105 and 103 the line is 2,
 * and a signal of 1.5 leaves a bar of 0.5.
 */
import { ema2, sma2 } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, select, src } from "../inputs.ts";
import { crossings, merged, sub } from "../series.ts";
import type { Study } from "../study.ts";

/** By default its signal line is a simple average, as in the trading platform's own MACD. */
export const macd: Study = {
  id: "macd",
  short: "MACD",
  category: "momentum",
  popular: true,
  aliases: "macd",
  pane: true,
  digits: "price",
  title: ["fast", "slow", "signal"],
  mt5: true,
  inputs: [period(12, "fast"), period(26, "slow"), period(9, "signal"), select("sig", "sma", ["sma", "ema"]), src],
  plots: [
    { key: "hist", kind: "hist", color: 0, signed: true },
    { key: "macd", kind: "line", color: 0 },
    { key: "signal", kind: "line", color: 1 },
  ],
  levels: () => [0],
  events: ["bull_cross", "bear_cross", "zero_up", "zero_down"],
  updates: "tail",
  compute(bars, inputs) {
    const values = source(bars, inputs.src);
    const line = sub(ema2(values, N(inputs, "fast")), ema2(values, N(inputs, "slow")));
    // Any value of `sig` other than "ema" gives the simple average.
    const signal = (inputs.sig === "ema" ? ema2 : sma2)(line, N(inputs, "signal"));
    const events = merged(
      crossings(line, signal, "bull_cross", "bear_cross"),
      crossings(line, 0, "zero_up", "zero_down"),
    );
    return { plots: { hist: sub(line, signal), macd: line, signal }, events };
  },
};
