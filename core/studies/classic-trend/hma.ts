/*
 * Combines three weighted averages into one fast line, then takes the line's slope from bar to
 * bar. That slope feeds both the turn events and the colours, while the price events compare the
 * close with the line itself.
 */
import { wma } from "../averages.ts";
import { scratch, source } from "../bars.ts";
import { N, period, src } from "../inputs.ts";
import type { StudyTone } from "../records.ts";
import { crossings, later, merged, sub } from "../series.ts";
import type { Study } from "../study.ts";

/** Hull's average: a short average carried on by its lead over a long one, then smoothed. */
export const hma: Study = {
  id: "hma",
  short: "HMA",
  category: "trend",
  aliases: "hma hull moving average",
  pane: false,
  digits: "price",
  title: ["n"],
  inputs: [period(21), src],
  plots: [{ key: "hma", kind: "line", color: 1 }],
  events: ["price_up", "price_down", "turn_up", "turn_down"],
  updates: "tail",
  compute(bars, inputs) {
    const values = source(bars, inputs.src);
    const n = N(inputs, "n");
    // For n = 1 the half rounds down to 0, which is no usable length.
    const short = wma(values, Math.max(1, Math.floor(n / 2)));
    const long = wma(values, n);
    const raw = scratch(bars.length);
    // With n = 4, prices 1, 2, 4, 8 give 2 * 20 / 3 - 4.9 = 8.43, ahead of the last price.
    for (let i = 0; i < raw.length; i++) raw[i] = 2 * short[i] - long[i];
    const line = wma(raw, Math.floor(Math.sqrt(n)));

    const slope = sub(line, later(line, 1));
    const tones = new Array<StudyTone | null>(bars.length);
    // NaN fails both comparisons, so bars without a slope get null; a slope of exactly 0 counts as
    // up.
    for (let i = 0; i < tones.length; i++) tones[i] = slope[i] >= 0 ? "up" : slope[i] < 0 ? "down" : null;
    const events = merged(
      crossings(bars.close, line, "price_up", "price_down"),
      crossings(slope, 0, "turn_up", "turn_down"),
    );
    return { plots: { hma: line }, events, draw: { lineTones: { hma: tones } } };
  },
};
