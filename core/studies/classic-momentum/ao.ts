/*
 * Compares a 5-bar with a 34-bar average of the bars' middles and marks where the difference
 * crosses zero. The arithmetic lives in awesome, apart from the study, because ac.ts builds on the
 * same series.
 */
import { sma2 } from "../averages.ts";
import { type Bars, median, type Prices, type Series } from "../bars.ts";
import { crossings, risingTone, sub } from "../series.ts";
import type { Study } from "../study.ts";

export const ao: Study = {
  id: "ao",
  short: "AO",
  category: "momentum",
  aliases: "ao awesome oscillator bill williams",
  pane: true,
  digits: "price",
  title: [],
  mt5: true,
  inputs: [],
  plots: [{ key: "ao", kind: "hist", color: 0, signed: true }],
  levels: () => [0],
  events: ["zero_up", "zero_down"],
  updates: "tail",
  compute(bars) {
    const line = awesome(bars);
    return { plots: { ao: line }, tone: risingTone(line), events: crossings(line, 0, "zero_up", "zero_down") };
  },
};

/** A short average of the bars' middles less a long one. */
export function awesome(bars: Bars<Prices>): Series {
  const price = median(bars);
  // No value comes before bar 33, when the long average is full. Middles of 1, 2, 3 up to 34 give
  // 32 - 17.5 = 14.5 there.
  return sub(sma2(price, 5), sma2(price, 34));
}
