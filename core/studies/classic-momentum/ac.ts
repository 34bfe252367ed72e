/*
 * Takes the oscillator that awesome works out, subtracts its five-bar average and hands the rest
 * on as a signed histogram, with a tone for the bars and events where the line crosses zero.
 */
import { sma2 } from "../averages.ts";
import { crossings, risingTone, sub } from "../series.ts";
import type { Study } from "../study.ts";
import { awesome } from "./ao.ts";

/** How far the awesome oscillator is from its own average. */
export const ac: Study = {
  id: "ac",
  short: "AC",
  category: "momentum",
  aliases: "ac accelerator oscillator bill williams",
  pane: true,
  digits: "price",
  title: [],
  mt5: true,
  inputs: [],
  plots: [{ key: "ac", kind: "hist", color: 0, signed: true }],
  levels: () => [0],
  events: ["zero_up", "zero_down"],
  updates: "tail",
  compute(bars) {
    const oscillator = awesome(bars);
    // The oscillator begins on bar 33, counted from 0, and its average needs five values of it, so
    // the first difference stands on bar 37.
    const line = sub(oscillator, sma2(oscillator, 5));
    return { plots: { ac: line }, tone: risingTone(line), events: crossings(line, 0, "zero_up", "zero_down") };
  },
};
