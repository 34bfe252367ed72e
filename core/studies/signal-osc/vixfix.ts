/*
 * Measures how far each low lies below the highest recent close, in percent, and marks the bars
 * where that distance is unusually large. Large means reaching a deviation band over its own
 * average, or coming near its highest value over a longer window. The marked bars colour the
 * background, and the first of each run becomes an event.
 */
import { sma2, stdev } from "../averages.ts";
import { nul } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import type { StudyEvent, StudyTone } from "../records.ts";
import { rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** Larry Williams' stand-in for a volatility index: how far below its highest close the market has been, in percent. */
export const vixfix: Study = {
  id: "vixfix",
  short: "VIX Fix",
  category: "volatility",
  aliases: "williams vix fix wvf quelmar fear bottom",
  pane: true,
  digits: 2,
  title: ["n"],
  inputs: [
    period(22),
    period(20, "bb"),
    float("mult", 2, 0.1, 10, 0.1),
    period(50, "look"),
    float("pct", 0.85, 0.5, 1.5, 0.01),
  ],
  plots: [
    { key: "wvf", kind: "hist", color: 4 },
    { key: "upper", kind: "line", color: 1, width: 1, dash: 1 },
  ],
  events: ["spike"],
  updates: "tail",
  compute(bars, inputs) {
    const n = N(inputs, "n");
    const band = N(inputs, "bb");
    const look = N(inputs, "look");
    const times = F(inputs, "mult");
    const share = F(inputs, "pct");
    const highest = rolling(bars.close, n, true);
    const wvf = nul(bars.length);
    for (let i = n - 1; i < wvf.length; i++) {
      // A highest close of 9 and a low of 8 give 100 / 9, about 11.1. A highest of 0 can't be
      // divided by, and that bar is left without a value.
      if (highest[i] !== 0) wvf[i] = ((highest[i] - bars.low[i]) / highest[i]) * 100;
    }
    const upper = sma2(wvf, band);
    const deviation = stdev(wvf, band);
    const top = rolling(wvf, look, true);

    const events: StudyEvent[] = [];
    const bg = new Array<StudyTone | null>(bars.length);
    for (let i = 0; i < bg.length; i++) {
      // Turns the average into the band in place, so from here on it is no longer the plain mean.
      upper[i] += times * deviation[i];
      // rolling also answers for shorter windows at the start, so the second test waits for a full
      // one. The window includes this bar, so with a share above 1 no positive value passes that
      // test and only the band counts.
      const high = wvf[i] >= upper[i] || (i >= look - 1 && wvf[i] >= top[i] * share);
      // In a market that hasn't moved, 0 is the highest value and no sign of fear.
      bg[i] = high && wvf[i] > 0 ? "up" : null;
      if (i > 0 && bg[i] && !bg[i - 1]) events.push({ i, key: "spike" });
    }
    return { plots: { wvf, upper }, events, draw: { bg } };
  },
};
