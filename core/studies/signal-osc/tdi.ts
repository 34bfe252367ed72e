/*
 * Treats the RSI as a price series: a fast average serves as its price, a slow one as its signal,
 * and a long one as the base with a band of deviations around it. Events come from the price line
 * crossing the signal and the base.
 */
import { rsiOf, sma2, stdev } from "../averages.ts";
import { N, period } from "../inputs.ts";
import { band, crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** The RSI as a market of its own: its price, a signal line, and bands around its mean. */
export const tdi: Study = {
  id: "tdi",
  short: "TDI",
  category: "momentum",
  aliases: "traders dynamic index tdi rsi bands market base",
  pane: true,
  digits: 2,
  title: ["rsi", "band"],
  range: [0, 100],
  inputs: [period(13, "rsi"), period(34, "band"), period(2, "fast"), period(7, "slow")],
  plots: [
    { key: "price", kind: "line", color: 3, width: 1.5 },
    { key: "signal", kind: "line", color: 1, width: 1.5 },
    { key: "upper", kind: "line", color: 0, width: 1 },
    { key: "base", kind: "line", color: 2, width: 1.5 },
    { key: "lower", kind: "line", color: 0, width: 1 },
  ],
  fill: ["upper", "lower"],
  levels: () => [68, 50, 32],
  events: ["bull_cross", "bear_cross", "above_base", "below_base"],
  updates: "tail",
  compute(bars, inputs) {
    const rsi = rsiOf(bars.close, N(inputs, "rsi"));
    const n = N(inputs, "band");
    // With the default inputs the RSI begins on bar 13 and needs 34 values here, so the base and
    // its bands begin on bar 46.
    const base = sma2(rsi, n);
    // The bands aren't held within 0 to 100: RSI values of 100 and 0 give a base of 50, a
    // deviation of 50 and an upper edge of 130.925.
    const { upper, lower } = band(base, stdev(rsi, n), 1.6185);
    const price = sma2(rsi, N(inputs, "fast"));
    const signal = sma2(rsi, N(inputs, "slow"));
    const events = merged(
      crossings(price, signal, "bull_cross", "bear_cross"),
      crossings(price, base, "above_base", "below_base"),
    );
    return { plots: { price, signal, upper, base, lower }, events };
  },
};
