/*
 * Draws one simple average of the chosen source and tells when the closing price crosses it. The
 * plot's key is `ma` while the study's id is `sma`; lookups go by the id.
 */
import { sma2 } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

export const sma: Study = {
  id: "sma",
  short: "MA",
  category: "trend",
  popular: true,
  aliases: "sma ma moving average simple",
  pane: false,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(20), src],
  plots: [{ key: "ma", kind: "line", color: 0 }],
  events: ["price_up", "price_down"],
  updates: "tail",
  compute(bars, inputs) {
    const ma = sma2(source(bars, inputs.src), N(inputs, "n"));
    return { plots: { ma }, events: crossings(bars.close, ma, "price_up", "price_down") };
  },
};
