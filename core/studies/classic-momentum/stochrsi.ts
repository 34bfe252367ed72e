/*
 * Places the RSI within its own recent range on a scale of 0 to 100, then averages that twice: k
 * smooths the raw line and d smooths k. Events come from k, against d and against the levels 80
 * and 20.
 */
import { rsiOf, sma2 } from "../averages.ts";
import { nul, type Series, source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import { crossings, merged, rolling } from "../series.ts";
import type { Study } from "../study.ts";

export const stochrsi: Study = {
  id: "stochrsi",
  short: "StochRSI",
  category: "momentum",
  aliases: "stochastic rsi srsi stoch rsi",
  pane: true,
  digits: 2,
  title: ["rsi", "n", "k", "d"],
  range: [0, 100],
  inputs: [period(14, "rsi"), period(14), period(3, "k"), period(3, "d"), src],
  plots: [
    { key: "k", kind: "line", color: 0 },
    { key: "d", kind: "line", color: 1, dash: 1 },
  ],
  levels: () => [80, 20],
  events: ["bull_cross", "bear_cross", "overbought", "oversold"],
  updates: "tail",
  compute(bars, inputs) {
    // The study's input n is the window of the range here; the length of the RSI is the input rsi.
    const stoch = stochRsiOf(source(bars, inputs.src), N(inputs, "rsi"), N(inputs, "n"), 100);
    const k = sma2(stoch, N(inputs, "k"));
    const d = sma2(k, N(inputs, "d"));
    const events = merged(
      crossings(k, d, "bull_cross", "bear_cross"),
      crossings(k, 80, "overbought", null),
      crossings(k, 20, null, "oversold"),
    );
    return { plots: { k, d }, events };
  },
};

/** Where the RSI of n values lies in its own range of the last `window` bars; `flat` as in `rsiOf`. */
export function stochRsiOf(values: Series, n: number, window: number, flat: number): Series {
  const rsi = rsiOf(values, n, flat);
  const highest = rolling(rsi, window, true);
  const lowest = rolling(rsi, window, false);
  const stoch = nul(values.length);
  // The RSI has its first value on bar n, and the window needs that many values of it: 14 + 14 - 1
  // = bar 27 with the defaults.
  for (let i = n + window - 1; i < stoch.length; i++) {
    const range = highest[i] - lowest[i];
    // An RSI that has not moved has no range, so it counts as the middle. An RSI of 100, 100, 25,
    // 50 with a window of 2 gives 50, 0, 100.
    stoch[i] = range === 0 ? 50 : ((rsi[i] - lowest[i]) / range) * 100;
  }
  return stoch;
}
