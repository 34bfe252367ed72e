/*
 * Lays a band around an exponential average of the close, as wide as a multiple of the average
 * true range, and tells when the bars break out of it.
 */
import { atrOf, ema2 } from "../averages.ts";
import { F, float, N, period } from "../inputs.ts";
import { band, breakouts } from "../series.ts";
import type { Study } from "../study.ts";

export const keltner: Study = {
  id: "keltner",
  short: "KC",
  category: "volatility",
  aliases: "kc keltner channel",
  pane: false,
  digits: "price",
  title: ["n", "mult"],
  inputs: [period(20), float("mult", 2, 0.1, 10, 0.1), period(10, "atr")],
  plots: [
    { key: "upper", kind: "line", color: 0, width: 1 },
    { key: "basis", kind: "line", color: 0, width: 1, dash: 1 },
    { key: "lower", kind: "line", color: 0, width: 1 },
  ],
  fill: ["upper", "lower"],
  events: ["break_up", "break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const basis = ema2(bars.close, N(inputs, "n"));
    // The range has a period of its own, so the bands may begin later than the basis: with n = 1
    // and `atr` = 3 they start on bar 2.
    const { upper, lower } = band(basis, atrOf(bars, N(inputs, "atr")), F(inputs, "mult"));
    return { plots: { upper, basis, lower }, events: breakouts(bars, upper, lower) };
  },
};
