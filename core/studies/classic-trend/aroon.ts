import { nul } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, rollingBar } from "../series.ts";
import type { Study } from "../study.ts";

/** How fresh the highest high and the lowest low of the last n + 1 bars are: 100 on their own bar, 0 after n bars. */
export const aroon: Study = {
  id: "aroon",
  short: "Aroon",
  category: "trend",
  aliases: "aroon up down",
  pane: true,
  digits: 2,
  title: ["n"],
  range: [0, 100],
  inputs: [period(14)],
  plots: [
    { key: "up", kind: "line", color: 3 },
    { key: "down", kind: "line", color: 1 },
  ],
  levels: () => [70, 30],
  events: ["up_cross", "down_cross"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    const highest = rollingBar(bars.high, n + 1, true);
    const lowest = rollingBar(bars.low, n + 1, false);
    const up = nul(bars.length);
    const down = nul(bars.length);
    for (let i = n; i < bars.length; i++) {
      up[i] = (100 * (n - (i - highest[i]))) / n;
      down[i] = (100 * (n - (i - lowest[i]))) / n;
    }
    return { plots: { up, down }, events: crossings(up, down, "up_cross", "down_cross") };
  },
};
