/*
 * Finds three-candle gaps, keeps them in a `Watch` until price has crossed them, and draws them as
 * boxes. For each bar, `compute` first lets the watch report the gaps that bar fills, then looks
 * for a gap that the bar completes, then writes the midpoints of the watched gaps into the plots.
 */
import { atrOf } from "../averages.ts";
import { nul } from "../bars.ts";
import { F, float, int, N, yesNo } from "../inputs.ts";
import type { StudyBox, StudyEvent } from "../records.ts";
import { Watch, type Watched } from "../structure/watch.ts";
import type { Study } from "../study.ts";

/** Filled once a bar reaches its far edge. */
interface Gap extends Watched {
  /** The middle one of the three candles. */
  i: number;
  top: number;
  bottom: number;
}

/** Prices that the market left out: the candles on either side of a large one do not meet. */
export const fvg: Study = {
  id: "fvg",
  short: "FVG",
  category: "structure",
  popular: true,
  aliases: "smc fvg fair value gap imbalance",
  pane: false,
  digits: "price",
  title: [],
  inputs: [float("min", 0, 0, 5, 0.05), int("max", 12, 1, 50), yesNo("filled", "no")],
  plots: [
    { key: "bull", kind: "line", color: 3, width: 1, hide: true },
    { key: "bear", kind: "line", color: 1, width: 1, hide: true },
  ],
  events: ["new_bull", "new_bear", "filled_bull", "filled_bear"],
  updates: "closed",
  compute(bars, inputs) {
    const { high, low } = bars;
    const atr = atrOf(bars);
    const times = F(inputs, "min");
    const max = N(inputs, "max");
    const bull = nul(bars.length);
    const bear = nul(bars.length);
    const events: StudyEvent[] = [];
    const filled: StudyBox[] = [];
    const box = ({ i, top, bottom, over }: Gap) => ({ i1: i, top, bottom, tone: over ? "down" : "up" }) as const;
    const watch = new Watch<Gap>();
    for (let t = 0; t < bars.length; t++) {
      // Old gaps come before the bar's own, so a bar that fills one and opens another reports
      // `filled_bull` ahead of `new_bear`.
      watch.meet(high[t], low[t], (gap) => {
        events.push({ i: t, key: gap.over ? "filled_bear" : "filled_bull" });
        filled.push({ ...box(gap), i2: t, faded: true });
        return true;
      });
      // While there is no average true range yet, every gap is wide enough.
      const least = times * atr[t] || 0;
      // On the first two bars `t - 2` lies before the data, and a comparison with undefined is
      // false, so no gap comes of them.
      if (low[t] > high[t - 2] && low[t] - high[t - 2] >= least) {
        // `at` is the far edge: price comes back from above and has to fall to the bottom. A high
        // of 2 and, two bars later, a low of 3 give a gap from 2 to 3 with its midpoint at 2.5.
        watch.add({ i: t - 1, top: low[t], bottom: high[t - 2], over: false, at: high[t - 2] });
        events.push({ i: t, key: "new_bull" });
      } else if (high[t] < low[t - 2] && low[t - 2] - high[t] >= least) {
        watch.add({ i: t - 1, top: low[t - 2], bottom: high[t], over: true, at: low[t - 2] });
        events.push({ i: t, key: "new_bear" });
      }
      if (watch.under) bull[t] = (watch.under.top + watch.under.bottom) / 2;
      if (watch.over) bear[t] = (watch.over.top + watch.over.bottom) / 2;
    }
    // The limit applies to open and filled gaps separately, so up to twice `max` boxes can appear.
    // It must not be 0, as `slice(-0)` would keep them all.
    const open = watch.all.slice(-max).map((gap): StudyBox => ({ ...box(gap), i2: null, text: "FVG" }));
    const boxes = inputs.filled === "yes" ? [...filled.slice(-max), ...open] : open;
    return { plots: { bull, bear }, events, draw: { boxes } };
  },
};
