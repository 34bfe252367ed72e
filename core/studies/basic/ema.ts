/*
 * Draws one exponential average of the chosen source. The events compare the closing price with
 * that line, even when the line itself is made from another source such as `hl2`.
 */
import { ema2 } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

export const ema: Study = {
  id: "ema",
  short: "EMA",
  category: "trend",
  popular: true,
  aliases: "ema exponential",
  pane: false,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(20), src],
  plots: [{ key: "ema", kind: "line", color: 1 }],
  events: ["price_up", "price_down"],
  updates: "tail",
  compute(bars, inputs) {
    const line = ema2(source(bars, inputs.src), N(inputs, "n"));
    return { plots: { ema: line }, events: crossings(bars.close, line, "price_up", "price_down") };
  },
};
