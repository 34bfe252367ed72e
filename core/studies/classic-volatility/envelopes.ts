/*
 * Averages the chosen source, lays a band around that average, and tells when the bars break out
 * of it.
 */
import { sma2 } from "../averages.ts";
import { source } from "../bars.ts";
import { F, float, N, period, src } from "../inputs.ts";
import { band, breakouts } from "../series.ts";
import type { Study } from "../study.ts";

/** Bands a fixed percentage above and below the average. */
export const envelopes: Study = {
  id: "envelopes",
  short: "Env",
  category: "volatility",
  aliases: "envelopes envelope ma bands percent",
  pane: false,
  digits: "price",
  title: ["n", "dev"],
  mt5: true,
  inputs: [period(14), float("dev", 0.1, 0.01, 50, 0.01), src],
  plots: [
    { key: "upper", kind: "line", color: 1, width: 1 },
    { key: "lower", kind: "line", color: 1, width: 1 },
  ],
  events: ["break_up", "break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const average = sma2(source(bars, inputs.src), N(inputs, "n"));
    // The average is both the centre and the unit of the width, so the band widens with the price:
    // an average of 15 and a `dev` of 10 give 16.5 and 13.5.
    const { upper, lower } = band(average, average, F(inputs, "dev") / 100);
    return { plots: { upper, lower }, events: breakouts(bars, upper, lower) };
  },
};
