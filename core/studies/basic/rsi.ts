/*
 * Draws the relative strength line and tells when it enters or leaves the zones beyond `hi` and
 * `lo`. The input limits meet at 50, so the upper level can't fall below the lower one.
 */
import { rsiOf } from "../averages.ts";
import { source } from "../bars.ts";
import { F, float, N, period, src } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

export const rsi: Study = {
  id: "rsi",
  short: "RSI",
  category: "momentum",
  popular: true,
  aliases: "rsi relative strength",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  range: [0, 100],
  inputs: [period(14), src, float("hi", 70, 50, 100, 1), float("lo", 30, 0, 50, 1)],
  plots: [{ key: "rsi", kind: "line", color: 2 }],
  levels: (inputs) => [F(inputs, "hi"), 50, F(inputs, "lo")],
  events: ["overbought", "leave_overbought", "oversold", "leave_oversold"],
  updates: "tail",
  compute(bars, inputs) {
    const line = rsiOf(source(bars, inputs.src), N(inputs, "n"));
    const events = merged(
      crossings(line, F(inputs, "hi"), "overbought", "leave_overbought"),
      crossings(line, F(inputs, "lo"), "leave_oversold", "oversold"),
    );
    return { plots: { rsi: line }, events };
  },
};
