/*
 * Chains three steps on the chosen source price: a fast less a slow exponential average, a simple
 * average of that difference, and what remains between the two, plotted as a histogram with events
 * at zero.
 */
import { ema2, sma2 } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings, sub } from "../series.ts";
import type { Study } from "../study.ts";

/** The MACD less its signal, a simple average as in the trading platform's own. */
export const osma: Study = {
  id: "osma",
  short: "OsMA",
  category: "momentum",
  aliases: "osma moving average of oscillator macd histogram",
  pane: true,
  digits: "price",
  title: ["fast", "slow", "signal"],
  mt5: true,
  inputs: [period(12, "fast"), period(26, "slow"), period(9, "signal"), src],
  plots: [{ key: "osma", kind: "hist", color: 0, signed: true }],
  levels: () => [0],
  events: ["zero_up", "zero_down"],
  updates: "tail",
  compute(bars, inputs) {
    const values = source(bars, inputs.src);
    // Nothing requires fast to be the shorter one; swapping the two lengths flips the sign of the
    // line. With 12, 26 and 9 the difference begins on bar 25 and the histogram on bar 33.
    const macd = sub(ema2(values, N(inputs, "fast")), ema2(values, N(inputs, "slow")));
    const line = sub(macd, sma2(macd, N(inputs, "signal")));
    return { plots: { osma: line }, events: crossings(line, 0, "zero_up", "zero_down") };
  },
};
