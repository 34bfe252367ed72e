/*
 * Divides the running sum of price times volume by the running sum of volume, both started afresh
 * when the day changes.
 */
import { nul, typical } from "../bars.ts";
import { periodOf } from "../periods.ts";
import { scan } from "../replay.ts";
import type { Study } from "../study.ts";

/** Begins again with every day of the broker's server. */
export const vwap: Study = {
  id: "vwap",
  short: "VWAP",
  category: "volume",
  aliases: "vwap volume weighted average price",
  pane: false,
  digits: "price",
  title: [],
  inputs: [],
  days: () => 1,
  plots: [{ key: "vwap", kind: "line", color: 2 }],
  updates: "tail",
  compute(bars) {
    const { candles, volume } = bars;
    const price = typical(bars);
    const line = nul(bars.length);
    scan(0, bars.length, { pv: 0, vol: 0, day: 0 }, (i, state) => {
      const day = periodOf(candles[i].time, "day");
      // The reset must come before this bar is added, so that a day's first bar belongs to its own
      // day. Typical prices of 10 and 12 with volumes 0 and 3 then give (10 + 36) / 4 = 11.5; the
      // weight of at least 1 also keeps the divisor above zero.
      if (day !== state.day) Object.assign(state, { pv: 0, vol: 0, day });
      // A bar without ticks still has a price.
      const weight = Math.max(1, volume[i]);
      state.pv += weight * price[i];
      state.vol += weight;
      line[i] = state.pv / state.vol;
    });
    return { plots: { vwap: line } };
  },
};
