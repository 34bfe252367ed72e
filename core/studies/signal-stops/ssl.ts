/*
 * Draws a channel from two moving averages and swaps its lines when the trend turns. One pass over
 * the bars settles the side of each, and flipMarks makes the events from the list of sides.
 */
import { sma2 } from "../averages.ts";
import { nul } from "../bars.ts";
import { flipMarks } from "../flip-marks.ts";
import { N, period } from "../inputs.ts";
import { scan } from "../replay.ts";
import type { Study } from "../study.ts";

/** The averages of the highs and of the lows; they change places when a close leaves them on the other side. */
export const ssl: Study = {
  id: "ssl",
  short: "SSL",
  category: "trend",
  aliases: "ssl channel hybrid gann hilo",
  pane: false,
  digits: "price",
  title: ["n"],
  inputs: [period(10)],
  plots: [
    { key: "up", kind: "line", color: 3, width: 1.5 },
    { key: "down", kind: "line", color: 1, width: 1.5 },
  ],
  events: ["cross_up", "cross_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const highs = sma2(high, N(inputs, "n"));
    const lows = sma2(low, N(inputs, "n"));
    const up = nul(bars.length);
    const down = nul(bars.length);
    const direction = new Int8Array(bars.length);
    scan(0, bars.length, { side: 0 }, (i, state) => {
      // A close between the averages, or right on one, changes nothing: the side carries over from
      // the bar before.
      if (close[i] > highs[i]) state.side = 1;
      else if (close[i] < lows[i]) state.side = -1;
      direction[i] = state.side;
      // With averages of 6 and 4, a close of 2 gives up 4 and down 6. Side 0, before any close has
      // left the channel, is drawn like the upper side.
      up[i] = state.side < 0 ? lows[i] : highs[i];
      down[i] = state.side < 0 ? highs[i] : lows[i];
    });
    const { events } = flipMarks(direction, bars, "cross_up", "cross_down");
    return { plots: { up, down }, events, draw: { clouds: [{ a: "up", b: "down", up: "up", down: "down" }] } };
  },
};
