/*
 * Draws a weighted average and tells where the close crosses it. The helper is imported as
 * `weighted` because the study itself takes the name `wma`.
 */
import { wma as weighted } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

export const wma: Study = {
  id: "wma",
  short: "WMA",
  category: "trend",
  aliases: "wma lwma linear weighted moving average",
  pane: false,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(20), src],
  plots: [{ key: "wma", kind: "line", color: 0 }],
  events: ["price_up", "price_down"],
  updates: "tail",
  compute(bars, inputs) {
    const line = weighted(source(bars, inputs.src), N(inputs, "n"));
    // The close is compared even when `src` feeds the average with another price.
    return { plots: { wma: line }, events: crossings(bars.close, line, "price_up", "price_down") };
  },
};
