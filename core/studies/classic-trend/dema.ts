/*
 * Doubles an exponential average and takes away the average of that average, which offsets part of
 * its lag. Events mark where the close crosses the line, whichever source price the line is built
 * from.
 */
import { ema2 } from "../averages.ts";
import { scratch, source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

export const dema: Study = {
  id: "dema",
  short: "DEMA",
  category: "trend",
  aliases: "dema double exponential",
  pane: false,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(14), src],
  plots: [{ key: "dema", kind: "line", color: 2 }],
  events: ["price_up", "price_down"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    const e1 = ema2(source(bars, inputs.src), n);
    const e2 = ema2(e1, n);
    const line = scratch(bars.length);
    // The second average needs n values of the first, so the line begins on bar 2 * (n - 1), bar
    // 26 for n = 14.
    for (let i = 0; i < line.length; i++) line[i] = 2 * e1[i] - e2[i];
    return { plots: { dema: line }, events: crossings(bars.close, line, "price_up", "price_down") };
  },
};
