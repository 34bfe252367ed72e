/*
 * Divides the chosen source price by its own value n bars earlier and marks where the result
 * crosses 100, the level of an unchanged price.
 */
import { scratch, source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings, later } from "../series.ts";
import type { Study } from "../study.ts";

/** The price in percent of the price n bars ago. */
export const momentum: Study = {
  id: "momentum",
  short: "Mom",
  category: "momentum",
  aliases: "momentum mom roc rate of change",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  inputs: [period(14), src],
  plots: [{ key: "mom", kind: "line", color: 0 }],
  levels: () => [100],
  events: ["up_100", "down_100"],
  updates: "tail",
  compute(bars, inputs) {
    const values = source(bars, inputs.src);
    const before = later(values, N(inputs, "n"));
    const line = scratch(bars.length);
    // An earlier price of 0 gives a gap instead of Infinity. With n = 2, prices 4, 5, 4, 10 give
    // 100 on bar 2 and 10 / 5 * 100 = 200 on bar 3.
    for (let i = 0; i < line.length; i++) line[i] = before[i] === 0 ? Number.NaN : (values[i] / before[i]) * 100;
    return { plots: { mom: line }, events: crossings(line, 100, "up_100", "down_100") };
  },
};
