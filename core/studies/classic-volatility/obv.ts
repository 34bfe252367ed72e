/*
 * Keeps a running total of signed volume, averages it into a signal line, and tells when the two
 * cross.
 */
import { sma2 } from "../averages.ts";
import { nul } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { scan } from "../replay.ts";
import { crossings } from "../series.ts";
import type { Study } from "../study.ts";

/** Tick volume added up on rising closes and taken off on falling ones. Its level means nothing, only its way does. */
export const obv: Study = {
  id: "obv",
  short: "OBV",
  category: "volume",
  aliases: "obv on balance volume",
  pane: true,
  digits: 0,
  title: [],
  mt5: true,
  inputs: [period(20, "signal")],
  plots: [
    { key: "obv", kind: "line", color: 0 },
    { key: "signal", kind: "line", color: 1, dash: 1 },
  ],
  events: ["bull_cross", "bear_cross"],
  updates: "tail",
  compute(bars, inputs) {
    const { close, volume } = bars;
    const line = nul(bars.length);
    // The total lives in `state`, not in a variable outside, because a replay restores only
    // `state` before it goes on from a late bar.
    scan(0, bars.length, { total: 0 }, (i, state) => {
      // An equal close has sign 0 and adds nothing: closes 11, 13, 13, 10 with volumes 100, 200,
      // 50, 300 give 0, 200, 200, -100.
      if (i > 0) state.total += Math.sign(close[i] - close[i - 1]) * volume[i];
      line[i] = state.total;
    });
    const signal = sma2(line, N(inputs, "signal"));
    return { plots: { obv: line, signal }, events: crossings(line, signal, "bull_cross", "bear_cross") };
  },
};
