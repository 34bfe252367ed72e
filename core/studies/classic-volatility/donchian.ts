import { scratch } from "../bars.ts";
import { N, period } from "../inputs.ts";
import type { StudyEvent } from "../records.ts";
import { rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** The channel of the highest high and the lowest low; its last bar always lies inside. */
export const donchian: Study = {
  id: "donchian",
  short: "DC",
  category: "volatility",
  aliases: "dc donchian channel turtle breakout",
  pane: false,
  digits: "price",
  title: ["n"],
  inputs: [period(20)],
  plots: [
    { key: "upper", kind: "line", color: 4, width: 1 },
    { key: "mid", kind: "line", color: 4, width: 1, dash: 1 },
    { key: "lower", kind: "line", color: 4, width: 1 },
  ],
  fill: ["upper", "lower"],
  events: ["new_high", "new_low"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low } = bars;
    const n = N(inputs, "n");
    const upper = rolling(high, n, true).fill(Number.NaN, 0, n - 1);
    const lower = rolling(low, n, false).fill(Number.NaN, 0, n - 1);
    const mid = scratch(bars.length);
    for (let i = 0; i < mid.length; i++) mid[i] = (upper[i] + lower[i]) / 2;

    // No crossings: each bar that reaches beyond the channel before it tells so, again and again in a run.
    const events: StudyEvent[] = [];
    for (let i = n; i < bars.length; i++) {
      if (high[i] > upper[i - 1]) events.push({ i, key: "new_high" });
      if (low[i] < lower[i - 1]) events.push({ i, key: "new_low" });
    }
    return { plots: { upper, mid, lower }, events };
  },
};
