/*
 * Follows price with a stop that moves towards the trend's extreme and changes sides when a bar
 * breaks through it. What one bar hands to the next lives in the scan's state, so bars must be
 * taken in order from index 1, the first with a bar before it.
 */
import { nul } from "../bars.ts";
import { F, float } from "../inputs.ts";
import type { StudyEvent } from "../records.ts";
import { scan } from "../replay.ts";
import type { Study } from "../study.ts";

/** Wilder's Parabolic SAR. */
export const sar: Study = {
  id: "sar",
  short: "SAR",
  category: "trend",
  aliases: "sar parabolic psar",
  pane: false,
  digits: "price",
  title: ["step", "max"],
  mt5: true,
  inputs: [float("step", 0.02, 0.001, 1, 0.01), float("max", 0.2, 0.01, 1, 0.01)],
  plots: [{ key: "sar", kind: "dots", color: 2 }],
  events: ["flip_up", "flip_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const step = F(inputs, "step");
    const max = F(inputs, "max");
    const line = nul(bars.length);
    const events: StudyEvent[] = [];
    // The first two closes choose the opening side, and equal closes count as up.
    const long = close[1] >= close[0];
    // `ep` is the extreme point of the running trend, `af` how fast the SAR follows it.
    const start = { long, sar: long ? low[0] : high[0], ep: long ? high[1] : low[1], af: step };
    scan(1, bars.length, start, (i, state) => {
      const second = Math.max(0, i - 2);
      // The stop covers a share `af` of the way to the extreme: from 100 towards 110 at 0.02 it
      // moves to 100.2.
      state.sar += state.af * (state.ep - state.sar);
      if (state.long) {
        // The stop may not enter the range of the two bars before. This must come before the test
        // for a break, which would otherwise use a level that is too near. At bar 1 both indexes
        // are 0.
        state.sar = Math.min(state.sar, low[i - 1], low[second]);
        if (low[i] < state.sar) {
          events.push({ i, key: "flip_down" });
          // The new trend starts its stop at the old trend's extreme, and this value is already
          // drawn on the bar of the flip.
          Object.assign(state, { long: false, sar: state.ep, ep: low[i], af: step });
        } else if (high[i] > state.ep) {
          state.ep = high[i];
          // Only a new extreme speeds the stop up. With the defaults it goes 0.02, 0.04 and so on
          // up to 0.2.
          state.af = Math.min(max, state.af + step);
        }
      } else {
        state.sar = Math.max(state.sar, high[i - 1], high[second]);
        if (high[i] > state.sar) {
          events.push({ i, key: "flip_up" });
          Object.assign(state, { long: true, sar: state.ep, ep: high[i], af: step });
        } else if (low[i] < state.ep) {
          state.ep = low[i];
          state.af = Math.min(max, state.af + step);
        }
      }
      line[i] = state.sar;
    });
    return { plots: { sar: line }, events };
  },
};
