/*
 * Draws a line that climbs in a rising trend, sinks in a falling one, and otherwise stays level.
 * The scan keeps the trend, the floor or ceiling that guards it, and the line itself. A turn needs
 * both an average of highs or lows beyond that guard and a close beyond the previous bar. The
 * directions then give the events, marks and colours.
 */
import { sma2 } from "../averages.ts";
import { nul } from "../bars.ts";
import { directionTones, flipMarks } from "../flip-marks.ts";
import { int, N } from "../inputs.ts";
import { scan } from "../replay.ts";
import { rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** A line that stands still until the bars' averages have left it behind. */
export const halftrend: Study = {
  id: "halftrend",
  short: "HalfTrend",
  category: "trend",
  aliases: "halftrend half trend tobrisk arrows",
  pane: false,
  digits: "price",
  title: ["amp"],
  inputs: [int("amp", 2, 1, 50)],
  plots: [{ key: "ht", kind: "line", color: 0, width: 2 }],
  events: ["flip_up", "flip_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const n = N(inputs, "amp");
    const highest = rolling(high, n, true);
    const lowest = rolling(low, n, false);
    const highs = sma2(high, n);
    const lows = sma2(low, n);
    const ht = nul(bars.length);
    const direction = new Int8Array(bars.length);
    // It begins as a rising one that still waits for its first turn upward.
    const start = { rising: true, awaitsFall: false, floor: low[0], ceiling: high[0], line: Number.NEGATIVE_INFINITY };
    // Begins at bar 1, since the tests for a turn look at the bar before.
    scan(1, bars.length, start, (i, state) => {
      if (Number.isNaN(highs[i])) return;
      const before = state.rising;
      if (state.awaitsFall) {
        state.floor = Math.max(state.floor, lowest[i]);
        // The floor only climbs while a fall is awaited. With a floor of 50, an average high of 49
        // and a close of 48 under a previous low of 48.5 turn the trend, and the ceiling starts at
        // the highest high of the window.
        if (highs[i] < state.floor && close[i] < low[i - 1])
          Object.assign(state, { rising: false, awaitsFall: false, ceiling: highest[i] });
      } else {
        state.ceiling = Math.min(state.ceiling, highest[i]);
        if (lows[i] > state.ceiling && close[i] > high[i - 1])
          Object.assign(state, { rising: true, awaitsFall: true, floor: lowest[i] });
      }
      // On a turn the line goes on from where it was.
      if (state.rising === before)
        state.line = state.rising ? Math.max(state.line, state.floor) : Math.min(state.line, state.ceiling);
      // On the bar of a turn this is still the old value. If that is 50 and the new ceiling 52,
      // the line stays at 50 until the ceiling sinks below it.
      ht[i] = state.line;
      direction[i] = state.rising ? 1 : -1;
    });
    const { events, marks } = flipMarks(direction, bars, "flip_up", "flip_down");
    return { plots: { ht }, events, draw: { lineTones: { ht: directionTones(direction) }, marks } };
  },
};
