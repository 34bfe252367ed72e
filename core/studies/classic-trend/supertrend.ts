import { atrOf } from "../averages.ts";
import { median, nul } from "../bars.ts";
import { flipMarks } from "../flip-marks.ts";
import { F, float, N, period } from "../inputs.ts";
import { scan } from "../replay.ts";
import { tones } from "../series.ts";
import type { Study } from "../study.ts";

/** A band below a rising market or above a falling one, which never gives way until the close goes through it. */
export const supertrend: Study = {
  id: "supertrend",
  short: "Supertrend",
  category: "trend",
  popular: true,
  aliases: "supertrend super trend atr trailing",
  pane: false,
  digits: "price",
  title: ["n", "mult"],
  inputs: [period(10), float("mult", 3, 0.1, 20, 0.1)],
  plots: [
    // The one value for the legend, alerts and tools; on the chart the two halves say more.
    { key: "st", kind: "line", color: 0, width: 2, hide: true },
    { key: "up", kind: "line", color: 3, width: 2 },
    { key: "down", kind: "line", color: 1, width: 2 },
  ],
  events: ["flip_up", "flip_down"],
  updates: "tail",
  compute(bars, inputs) {
    const { close } = bars;
    const middle = median(bars);
    const times = F(inputs, "mult");
    const first = N(inputs, "n") - 1;
    const atr = atrOf(bars, first + 1);
    const st = nul(bars.length);
    const up = nul(bars.length);
    const down = nul(bars.length);
    const direction = new Int8Array(bars.length);
    scan(first, bars.length, { below: Number.NaN, above: Number.NaN, rising: true }, (i, state) => {
      const below = middle[i] - times * atr[i];
      const above = middle[i] + times * atr[i];
      // On the first bar there are no bands yet, and both comparisons are false.
      state.below = close[i - 1] > state.below ? Math.max(below, state.below) : below;
      state.above = close[i - 1] < state.above ? Math.min(above, state.above) : above;
      const passed = state.rising ? close[i] < state.below : close[i] > state.above;
      if (passed && i > first) state.rising = !state.rising;
      direction[i] = state.rising ? 1 : -1;
      if (state.rising) st[i] = up[i] = state.below;
      else st[i] = down[i] = state.above;
    });
    const { events, marks } = flipMarks(direction, bars, "flip_up", "flip_down");
    const lineTones = { up: tones(up, "up"), down: tones(down, "down") };
    return { plots: { st, up, down }, events, draw: { lineTones, marks } };
  },
};
