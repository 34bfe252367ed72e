import { nul } from "../bars.ts";
import type { StudyEvent, StudyMark } from "../records.ts";
import type { Study } from "../study.ts";

/** Bars that stand out from the two on either side; known only once those have come. */
export const fractals: Study = {
  id: "fractals",
  short: "Fractals",
  category: "levels",
  aliases: "fractals fractal bill williams",
  pane: false,
  digits: "price",
  title: [],
  mt5: true,
  inputs: [],
  // For the legend, alerts and tools; the chart shows the marks.
  plots: [
    { key: "up", kind: "dots", color: 1, hide: true },
    { key: "down", kind: "dots", color: 0, hide: true },
  ],
  events: ["up_fractal", "down_fractal"],
  updates: "whole",
  compute(bars) {
    const { high, low } = bars;
    const up = nul(bars.length);
    const down = nul(bars.length);
    const events: StudyEvent[] = [];
    const marks: StudyMark[] = [];
    // The swings of two bars on either side, written out: this runs over all bars on every tick.
    for (let i = 2; i < bars.length - 2; i++) {
      // Of equal neighbours the first one counts.
      const top = high[i];
      if (top > high[i - 2] && top > high[i - 1] && top >= high[i + 1] && top >= high[i + 2]) {
        up[i] = top;
        marks.push({ i, v: top, dir: -1, tone: 1 });
        events.push({ i: i + 2, key: "up_fractal" });
      }
      const bottom = low[i];
      if (bottom < low[i - 2] && bottom < low[i - 1] && bottom <= low[i + 1] && bottom <= low[i + 2]) {
        down[i] = bottom;
        marks.push({ i, v: bottom, dir: 1, tone: 0 });
        events.push({ i: i + 2, key: "down_fractal" });
      }
    }
    return { plots: { up, down }, events, draw: { marks } };
  },
};
