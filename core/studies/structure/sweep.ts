/*
 * Looks for bars that pass a swing and close back on its near side. Only the newest known high and
 * low are watched, each replaced when a later swing of its kind becomes known. A bar is tested
 * against both, so it can sweep the two sides at once, and a side whose swing has been passed
 * stays empty until the next one.
 */
import { nul } from "../bars.ts";
import { int, N } from "../inputs.ts";
import type { StudyEvent, StudyHLine, StudyMark } from "../records.ts";
import type { Study } from "../study.ts";
import { type Swing, swingsOf } from "./swings.ts";

/** Bars that reach beyond the newest swing, where stops lie, and close back inside. */
export const sweep: Study = {
  id: "sweep",
  short: "Sweep",
  category: "structure",
  aliases: "smc liquidity sweep grab stop hunt raid",
  pane: false,
  digits: "price",
  title: ["wing"],
  inputs: [int("wing", 5, 1, 30)],
  plots: [{ key: "level", kind: "dots", color: 2, hide: true }],
  events: ["sweep_high", "sweep_low"],
  updates: "closed",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const wing = N(inputs, "wing");
    const swings = swingsOf(bars, wing);
    const level = nul(bars.length);
    const events: StudyEvent[] = [];
    const marks: StudyMark[] = [];
    const hlines: StudyHLine[] = [];
    let top: Swing | null = null;
    let bottom: Swing | null = null;
    let next = 0;
    for (let t = 0; t < bars.length; t++) {
      // New swings are taken up before the tests. With a wing of 5, a swing on bar 10 is first
      // tested on bar 16.
      for (; next < swings.length && swings[next].i + wing < t; next++) {
        if (swings[next].high) top = swings[next];
        else bottom = swings[next];
      }
      // Once passed, a level is spent, whether or not the close comes back.
      if (top && high[t] > top.price) {
        // A close right on the level is no sweep: a high of 8 and a close of 7 use up a high of 7
        // without an event.
        if (close[t] < top.price) {
          level[t] = top.price;
          events.push({ i: t, key: "sweep_high" });
          marks.push({ i: t, v: high[t], dir: -1, tone: "down", text: "Sweep" });
          hlines.push({ v: top.price, i1: top.i, i2: t, tone: "down", dash: 2 });
        }
        top = null;
      }
      if (bottom && low[t] < bottom.price) {
        if (close[t] > bottom.price) {
          // There is one dot a bar, so on a bar that sweeps both sides the low replaces the high
          // written above; both events remain.
          level[t] = bottom.price;
          events.push({ i: t, key: "sweep_low" });
          marks.push({ i: t, v: low[t], dir: 1, tone: "up", text: "Sweep" });
          hlines.push({ v: bottom.price, i1: bottom.i, i2: t, tone: "up", dash: 2 });
        }
        bottom = null;
      }
    }
    // The limit of 30 is for the drawings alone; the plot and the events cover all bars.
    return { plots: { level }, events, draw: { marks: marks.slice(-30), hlines: hlines.slice(-30) } };
  },
};
