/*
 * Shows where the close lies within the range of the last bars, in percent, with a second line
 * that averages the first. The study only reads its inputs and finds the crossings; `stochasticOf`
 * does the arithmetic for any bars and lengths handed to it.
 */
import { sma2, sum } from "../averages.ts";
import { type Bars, nul, type Prices, type Series } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, rolling, sub } from "../series.ts";
import type { Study } from "../study.ts";

export const stoch: Study = {
  id: "stoch",
  short: "Stoch",
  category: "momentum",
  popular: true,
  aliases: "stoch stochastic oscillator %k %d",
  pane: true,
  digits: 2,
  title: ["k", "d", "slow"],
  mt5: true,
  range: [0, 100],
  inputs: [period(5, "k"), period(3, "d"), period(3, "slow")],
  plots: [
    { key: "k", kind: "line", color: 0 },
    { key: "d", kind: "line", color: 1, dash: 1 },
  ],
  levels: () => [80, 20],
  events: ["bull_cross", "bear_cross"],
  updates: "tail",
  compute(bars, inputs) {
    // The slowing goes before the length of `d` here, unlike in the title and the inputs.
    const { k, d } = stochasticOf(bars, N(inputs, "k"), N(inputs, "slow"), N(inputs, "d"));
    return { plots: { k, d }, events: crossings(k, d, "bull_cross", "bear_cross") };
  },
};

/** The slowing divides sums of ranges; it is no average of single bars' values. */
export function stochasticOf(bars: Bars<Prices>, window: number, slow: number, n: number): { k: Series; d: Series } {
  const bottom = rolling(bars.low, window, false);
  const reached = sum(sub(bars.close, bottom), slow);
  const range = sum(sub(rolling(bars.high, window, true), bottom), slow);
  const k = nul(bars.length);
  // The first full window ends at `window - 1` and the sum needs `slow - 1` bars more, so 5 and 3
  // begin at index 6. Reaches of 1, 2 and 3 in ranges of 2, 4 and 10 give 6 / 16, or 37.5. A range
  // of zero gives 100 instead of a division by zero.
  for (let i = window + slow - 2; i < k.length; i++) k[i] = range[i] === 0 ? 100 : (reached[i] / range[i]) * 100;
  return { k, d: sma2(k, n) };
}
