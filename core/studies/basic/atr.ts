import { sma2 } from "../averages.ts";
import { trueRange } from "../bars.ts";
import { N, period } from "../inputs.ts";
import type { Study } from "../study.ts";

/** The simple average of true ranges, as the trading platform shows it; Wilder's is another figure. */
export const atr: Study = {
  id: "atr",
  short: "ATR",
  category: "volatility",
  aliases: "atr average true range",
  pane: true,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(14)],
  plots: [{ key: "atr", kind: "line", color: 3 }],
  updates: "tail",
  compute(bars, inputs) {
    const ranges = trueRange(bars);
    // Bar 0 has no close before it.
    ranges[0] = Number.NaN;
    return { plots: { atr: sma2(ranges, N(inputs, "n")) } };
  },
};
