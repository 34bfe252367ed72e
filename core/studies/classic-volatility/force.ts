/*
 * Multiplies each change of the close by the bar's volume, averages the products over n bars, and
 * tells when the average crosses zero.
 */
import { sma2 } from "../averages.ts";
import { scratch } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

/** Smoothed simply, as the trading platform's own Force Index is by default. */
export const force: Study = {
  id: "force",
  short: "Force",
  category: "volume",
  aliases: "force index elder",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  inputs: [period(13)],
  plots: [{ key: "force", kind: "line", color: 3 }],
  levels: () => [0],
  events: ["zero_up", "zero_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { close, volume } = bars;
    const push = scratch(bars.length);
    // The first bar has no close before it. NaN keeps it out of the averages, so with n = 2 the
    // first value comes on bar 2, not on bar 1.
    push[0] = Number.NaN;
    for (let i = 1; i < bars.length; i++) push[i] = (close[i] - close[i - 1]) * volume[i];
    const line = sma2(push, N(inputs, "n"));
    return { plots: { force: line }, events: crossings(line, 0, "zero_up", "zero_down") };
  },
};
