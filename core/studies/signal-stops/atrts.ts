/*
 * Keeps a single stop at a multiple of the average true range from the close and moves it from bar
 * to bar in the scan. The side of the close on which the stop lies gives the direction, and that
 * direction yields the events, the marks and the colours of the line.
 */
import { atrOf } from "../averages.ts";
import { nul } from "../bars.ts";
import { directionTones, flipMarks } from "../flip-marks.ts";
import { F, float, N, period } from "../inputs.ts";
import { scan } from "../replay.ts";
import type { Study } from "../study.ts";

/** A stop that follows the close at a distance and changes sides with it. */
export const atrts: Study = {
  id: "atrts",
  short: "ATR Stop",
  category: "trend",
  popular: true,
  aliases: "atr trailing stop ut bot alerts utbot buy sell signal",
  pane: false,
  digits: "price",
  title: ["key", "n"],
  inputs: [float("key", 1, 0.1, 20, 0.1), period(10)],
  plots: [{ key: "stop", kind: "line", color: 0, width: 1.5 }],
  events: ["buy", "sell"],
  updates: "tail",
  compute(bars, inputs) {
    const { close } = bars;
    const times = F(inputs, "key");
    const atr = atrOf(bars, N(inputs, "n"));
    const stop = nul(bars.length);
    const direction = new Int8Array(bars.length);
    scan(0, bars.length, { stop: Number.NaN }, (i, state) => {
      if (Number.isNaN(atr[i])) return;
      const loss = times * atr[i];
      const below = close[i] - loss;
      const above = close[i] + loss;
      const { stop: old } = state;
      // The stop tightens only while both closes lie on the same side of it; otherwise it is set
      // anew. With an old stop of 100 and a loss of 2, closes of 103 and 101 keep it at 100, since
      // 99 would loosen it. Closes of 103 and 97 put it above the price, at 99.
      if (Number.isNaN(old)) state.stop = below;
      else if (close[i] > old) state.stop = close[i - 1] > old ? Math.max(old, below) : below;
      else state.stop = close[i] < old && close[i - 1] < old ? Math.min(old, above) : above;
      stop[i] = state.stop;
      direction[i] = close[i] > state.stop ? 1 : -1;
    });
    const { events, marks } = flipMarks(direction, bars, "buy", "sell", "Buy", "Sell");
    return { plots: { stop }, events, draw: { lineTones: { stop: directionTones(direction) }, marks } };
  },
};
