/*
 * Draws two bands around a simple moving average, spaced by the standard deviation of the same
 * values. The chosen source gives one list, from which both the average and the deviation are
 * taken over `n` bars, and `band` joins them with the multiplier `dev`. The finished bands then
 * serve both as plots and as the limits for the break events.
 */
import { sma2, stdev } from "../averages.ts";
import { source } from "../bars.ts";
import { F, float, N, period, src } from "../inputs.ts";
import { band, breakouts } from "../series.ts";
import type { Study } from "../study.ts";

export const bb: Study = {
  id: "bb",
  short: "BB",
  category: "volatility",
  popular: true,
  aliases: "bb bollinger bands",
  pane: false,
  digits: "price",
  title: ["n", "dev"],
  mt5: true,
  inputs: [period(20), float("dev", 2, 0.1, 10, 0.1), src],
  plots: [
    { key: "upper", kind: "line", color: 4, width: 1 },
    { key: "basis", kind: "line", color: 4, width: 1, dash: 1 },
    { key: "lower", kind: "line", color: 4, width: 1 },
  ],
  fill: ["upper", "lower"],
  events: ["break_up", "break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const values = source(bars, inputs.src);
    const n = N(inputs, "n");
    const basis = sma2(values, n);
    const { upper, lower } = band(basis, stdev(values, n), F(inputs, "dev"));
    return { plots: { upper, basis, lower }, events: breakouts(bars, upper, lower) };
  },
};
