/*
 * Plots the standard deviation of the chosen source over n bars, dividing by n: 1, 3, 5, 7 give
 * the root of 20 / 4. It tells no events.
 */
import { stdev } from "../averages.ts";
import { source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import type { Study } from "../study.ts";

export const stddev: Study = {
  id: "stddev",
  short: "StdDev",
  category: "volatility",
  aliases: "stddev standard deviation volatility sd",
  pane: true,
  digits: "price",
  title: ["n"],
  mt5: true,
  inputs: [period(20), src],
  plots: [{ key: "sd", kind: "line", color: 4 }],
  updates: "tail",
  compute: (bars, inputs) => ({ plots: { sd: stdev(source(bars, inputs.src), N(inputs, "n")) } }),
};
