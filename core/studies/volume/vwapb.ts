import { nul, typical } from "../bars.ts";
import { F, float, int, select } from "../inputs.ts";
import { daysOf, periodOf } from "../periods.ts";
import { scan } from "../replay.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** The average price of the day, week or month so far, with bands by how far prices lay from it. */
export const vwapb: Study = {
  id: "vwapb",
  short: "VWAP Bands",
  category: "volume",
  aliases: "vwap bands deviation anchored session weekly monthly standard deviation",
  pane: false,
  digits: "price",
  title: ["anchor", "mult"],
  inputs: [select("anchor", "day", ["day", "week", "month"]), int("bands", 2, 0, 3), float("mult", 1, 0.1, 5, 0.1)],
  plots: [
    { key: "vwap", kind: "line", color: 2, width: 1.5 },
    { key: "u1", kind: "line", color: 4, width: 1 },
    { key: "l1", kind: "line", color: 4, width: 1 },
    { key: "u2", kind: "line", color: 4, width: 1, dash: 1 },
    { key: "l2", kind: "line", color: 4, width: 1, dash: 1 },
    { key: "u3", kind: "line", color: 4, width: 1, dash: 2 },
    { key: "l3", kind: "line", color: 4, width: 1, dash: 2 },
  ],
  days: ({ anchor }) => daysOf(anchor),
  fill: ["u1", "l1"],
  events: ["cross_up", "cross_down", "above_band2", "below_band2"],
  updates: "tail",
  compute(bars, inputs) {
    const { candles, close, volume } = bars;
    const bands = Math.min(3, Math.round(F(inputs, "bands")));
    const times = F(inputs, "mult");
    const price = typical(bars);
    const vwap = nul(bars.length);
    const [u1, u2, u3] = [nul(bars.length), nul(bars.length), nul(bars.length)];
    const [l1, l2, l3] = [nul(bars.length), nul(bars.length), nul(bars.length)];
    const upper = [u1, u2, u3];
    const lower = [l1, l2, l3];
    // `spread` sums the squared distances from the average as it moves: the difference of two large sums of squares
    // would leave only noise of a narrow day in a high price.
    scan(0, bars.length, { period: 0, weight: 0, average: 0, spread: 0 }, (i, state) => {
      const period = periodOf(candles[i].time, inputs.anchor);
      const first = period !== state.period;
      if (first) Object.assign(state, { period, weight: 0, average: 0, spread: 0 });
      // A bar without ticks still has a price.
      const weight = Math.max(1, volume[i]);
      const distance = price[i] - state.average;
      state.weight += weight;
      state.average += distance * (weight / state.weight);
      state.spread += weight * distance * (price[i] - state.average);
      // The gap at a period's first bar keeps its lines apart from those of the period before.
      if (first && i > 0) return;
      vwap[i] = state.average;
      const deviation = times * Math.sqrt(state.spread / state.weight);
      for (let band = 0; band < bands; band++) {
        upper[band][i] = vwap[i] + (band + 1) * deviation;
        lower[band][i] = vwap[i] - (band + 1) * deviation;
      }
    });
    const events = merged(
      crossings(close, vwap, "cross_up", "cross_down"),
      crossings(close, u2, "above_band2", null),
      crossings(close, l2, null, "below_band2"),
    );
    return { plots: { vwap, u1, l1, u2, l2, u3, l3 }, events };
  },
};
