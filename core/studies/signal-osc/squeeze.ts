/*
 * Compares the spread of the closes with the average true range to tell quiet bars from the
 * others, and fits a line through the price's distance from its middle to get the momentum. Dots
 * mark the state of each bar once the window is full, and events tell where that state changes or
 * the momentum crosses zero.
 */
import { linreg, sma2, stdev } from "../averages.ts";
import { nul, scratch, trueRange } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import type { StudyEvent } from "../records.ts";
import { crossings, merged, rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** Quiet markets, in which the closes spread less than the bars are long, and the way the market leaves them. */
export const squeeze: Study = {
  id: "squeeze",
  short: "Squeeze",
  category: "momentum",
  popular: true,
  aliases: "squeeze momentum ttm varnelo bollinger keltner sqzmom",
  pane: true,
  digits: "price",
  title: ["n"],
  inputs: [period(20), float("bb", 2, 0.1, 10, 0.1), float("kc", 1.5, 0.1, 10, 0.1)],
  plots: [
    { key: "mom", kind: "hist", color: 0, signed: true },
    { key: "on", kind: "dots", color: 1 },
    { key: "off", kind: "dots", color: 3 },
  ],
  levels: () => [0],
  events: ["squeeze_on", "fired", "mom_up", "mom_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const n = N(inputs, "n");
    const spread = F(inputs, "bb");
    const reach = F(inputs, "kc");
    const basis = sma2(close, n);
    const deviation = stdev(close, n);
    const range = sma2(trueRange(bars), n);
    const highest = rolling(high, n, true);
    const lowest = rolling(low, n, false);

    const delta = scratch(bars.length);
    // The middle is halfway between the centre of the high-low range and the average close. With a
    // highest of 6, a lowest of 4 and an average of 5, a close of 6 gives 1.
    for (let i = 0; i < delta.length; i++) delta[i] = close[i] - ((highest[i] + lowest[i]) / 2 + basis[i]) / 2;
    // The distances themselves need n bars, so the momentum first appears on bar 2n - 2, which is
    // 38 for n = 20.
    const mom = linreg(delta, n);
    const tone = new Int8Array(bars.length);
    for (let i = 0; i < tone.length; i++) tone[i] = mom[i] < 0 ? -1 : 1;

    const on = nul(bars.length);
    const off = nul(bars.length);
    const events: StudyEvent[] = [];
    for (let i = n - 1; i < bars.length; i++) {
      // The comparison is strict, so a market without any movement, 0 against 0, counts as off.
      if (spread * deviation[i] < reach * range[i]) {
        on[i] = 0;
        // Needs the opposite state on the bar before, so the first state found is no event.
        if (off[i - 1] === 0) events.push({ i, key: "squeeze_on" });
      } else {
        off[i] = 0;
        if (on[i - 1] === 0) events.push({ i, key: "fired" });
      }
    }
    return { plots: { mom, on, off }, tone, events: merged(crossings(mom, 0, "mom_up", "mom_down"), events) };
  },
};
