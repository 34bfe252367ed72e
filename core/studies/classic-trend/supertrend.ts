import { wilder } from "../averages.ts";
import { nul, trueRange } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import type { StudyEvent, StudyMark } from "../records.ts";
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
    const { high, low, close } = bars;
    const times = F(inputs, "mult");
    const first = N(inputs, "n") - 1;
    const atr = wilder(trueRange(bars), first + 1);
    const st = nul(bars.length);
    const up = nul(bars.length);
    const down = nul(bars.length);
    const events: StudyEvent[] = [];
    const marks: StudyMark[] = [];
    scan(first, bars.length, { below: Number.NaN, above: Number.NaN, rising: true }, (i, state) => {
      const middle = (high[i] + low[i]) / 2;
      const below = middle - times * atr[i];
      const above = middle + times * atr[i];
      // On the first bar there are no bands yet, and both comparisons are false.
      state.below = close[i - 1] > state.below ? Math.max(below, state.below) : below;
      state.above = close[i - 1] < state.above ? Math.min(above, state.above) : above;
      if (i > first) {
        if (!state.rising && close[i] > state.above) {
          state.rising = true;
          events.push({ i, key: "flip_up" });
          marks.push({ i, v: low[i], dir: 1, tone: "up" });
        } else if (state.rising && close[i] < state.below) {
          state.rising = false;
          events.push({ i, key: "flip_down" });
          marks.push({ i, v: high[i], dir: -1, tone: "down" });
        }
      }
      if (state.rising) st[i] = up[i] = state.below;
      else st[i] = down[i] = state.above;
    });
    return {
      plots: { st, up, down },
      events,
      draw: { lineTones: { up: tones(up, "up"), down: tones(down, "down") }, marks },
    };
  },
};
