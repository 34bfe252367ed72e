import { wilder } from "../averages.ts";
import { type Bars, type Prices, type Series, scratch, trueRange } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** Wilder's directional movement: which way the bars reach further, and how one-sidedly. */
export const adx: Study = {
  id: "adx",
  short: "ADX",
  category: "trend",
  popular: true,
  aliases: "adx dmi di+ di- directional movement wilder",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  inputs: [period(14), float("lvl", 25, 1, 100, 1)],
  plots: [
    { key: "adx", kind: "line", color: 0, width: 2 },
    { key: "pdi", kind: "line", color: 3, width: 1 },
    { key: "mdi", kind: "line", color: 1, width: 1 },
  ],
  levels: (inputs) => [F(inputs, "lvl")],
  events: ["di_cross_up", "di_cross_down", "strong_trend"],
  updates: "tail",
  compute(bars, inputs) {
    const { line, pdi, mdi } = adxOf(bars, N(inputs, "n"));
    const events = merged(
      crossings(pdi, mdi, "di_cross_up", "di_cross_down"),
      crossings(line, F(inputs, "lvl"), "strong_trend", null),
    );
    return { plots: { adx: line, pdi, mdi }, events };
  },
};

export function adxOf(bars: Bars<Prices>, n: number): { line: Series; pdi: Series; mdi: Series } {
  const { range, rise, fall } = movements(bars);
  const atr = wilder(range, n);
  const pdi = wilder(rise, n);
  const mdi = wilder(fall, n);
  const dx = scratch(bars.length);
  for (let i = 0; i < dx.length; i++) {
    // Movement never exceeds the range: without a range this is 0 / 0, no value.
    pdi[i] = (pdi[i] / atr[i]) * 100;
    mdi[i] = (mdi[i] / atr[i]) * 100;
    const total = pdi[i] + mdi[i];
    dx[i] = total === 0 ? 0 : (Math.abs(pdi[i] - mdi[i]) / total) * 100;
  }
  return { line: wilder(dx, n), pdi, mdi };
}

/** How far each bar reached beyond the one before it, on the side on which it reached further, and its true range. */
export function movements(bars: Bars<Prices>): { range: Series; rise: Series; fall: Series } {
  const { high, low } = bars;
  const range = trueRange(bars);
  const rise = scratch(bars.length);
  const fall = scratch(bars.length);
  // Nothing has moved on the first bar; its range would count without a movement.
  rise[0] = fall[0] = range[0] = Number.NaN;
  for (let i = 1; i < bars.length; i++) {
    const up = high[i] - high[i - 1];
    const down = low[i - 1] - low[i];
    rise[i] = up > down && up > 0 ? up : 0;
    fall[i] = down > up && down > 0 ? down : 0;
  }
  return { range, rise, fall };
}
