/*
 * Works out the midpoint lines, the two spans and their crossings as plain series over the same
 * bars. `compute` asks `middle` for each of the three periods, averages the first two results into
 * `spanA`, and sorts the spans into a top and a bottom edge for the cloud events. Nothing is moved
 * in the plots; `draw.shift` tells the chart how far to move them.
 */
import { type Bars, nul, type Series, scratch } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, later, merged, rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** The plots hold every value at the bar that it was computed on; only the drawing moves them. */
export const ichimoku: Study = {
  id: "ichimoku",
  short: "Ichimoku",
  category: "trend",
  popular: true,
  aliases: "ichimoku kinko hyo cloud kumo tenkan kijun senkou chikou",
  pane: false,
  digits: "price",
  title: ["tenkan", "kijun", "senkou"],
  mt5: true,
  inputs: [period(9, "tenkan"), period(26, "kijun"), period(52, "senkou")],
  plots: [
    { key: "tenkan", kind: "line", color: 0, width: 1 },
    { key: "kijun", kind: "line", color: 1, width: 1 },
    { key: "spanA", kind: "line", color: 3, width: 1 },
    { key: "spanB", kind: "line", color: 4, width: 1 },
    { key: "chikou", kind: "line", color: 2, width: 1 },
  ],
  events: ["tk_cross_up", "tk_cross_down", "cloud_break_up", "cloud_break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { close } = bars;
    // The `kijun` period does double duty: it is the window of that line and also the number of
    // bars by which the spans are moved.
    const ahead = N(inputs, "kijun");
    const tenkan = middle(bars, N(inputs, "tenkan"));
    const kijun = middle(bars, ahead);
    const spanA = scratch(bars.length);
    for (let i = 0; i < spanA.length; i++) spanA[i] = (tenkan[i] + kijun[i]) / 2;
    const spanB = middle(bars, N(inputs, "senkou"));

    const top = scratch(bars.length);
    const bottom = scratch(bars.length);
    for (let i = 0; i < top.length; i++) {
      // Either span may be the higher one, so the edges are picked anew on each bar.
      top[i] = Math.max(spanA[i], spanB[i]);
      bottom[i] = Math.min(spanA[i], spanB[i]);
    }
    // A close meets the cloud that is drawn over its own bar.
    const events = merged(
      crossings(tenkan, kijun, "tk_cross_up", "tk_cross_down"),
      crossings(close, later(top, ahead), "cloud_break_up", null),
      crossings(close, later(bottom, ahead), null, "cloud_break_down"),
    );
    // With a `kijun` of 26 the spans are drawn 26 bars later and the close 26 bars earlier.
    return {
      plots: { tenkan, kijun, spanA, spanB, chikou: close },
      events,
      draw: {
        clouds: [{ a: "spanA", b: "spanB", up: "up", down: "down" }],
        shift: { spanA: ahead, spanB: ahead, chikou: -ahead },
      },
    };
  },
};

/** Halfway between the highest high and the lowest low of the last n bars. */
function middle(bars: Bars, n: number): Series {
  const highest = rolling(bars.high, n, true);
  const lowest = rolling(bars.low, n, false);
  const out = nul(bars.length);
  // Starts at the first full window: with n = 2, highs 12, 14 and lows 9, 11 give (14 + 9) / 2 =
  // 11.5 on bar 1.
  for (let i = n - 1; i < out.length; i++) out[i] = (highest[i] + lowest[i]) / 2;
  return out;
}
