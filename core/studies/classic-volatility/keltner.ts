import { ema2, wilder } from "../averages.ts";
import { scratch, trueRange } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

export const keltner: Study = {
  id: "keltner",
  short: "KC",
  category: "volatility",
  aliases: "kc keltner channel",
  pane: false,
  digits: "price",
  title: ["n", "mult"],
  inputs: [period(20), float("mult", 2, 0.1, 10, 0.1), period(10, "atr")],
  plots: [
    { key: "upper", kind: "line", color: 0, width: 1 },
    { key: "basis", kind: "line", color: 0, width: 1, dash: 1 },
    { key: "lower", kind: "line", color: 0, width: 1 },
  ],
  fill: ["upper", "lower"],
  events: ["break_up", "break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const times = F(inputs, "mult");
    const basis = ema2(bars.close, N(inputs, "n"));
    const atr = wilder(trueRange(bars), N(inputs, "atr"));
    const upper = scratch(bars.length);
    const lower = scratch(bars.length);
    for (let i = 0; i < bars.length; i++) {
      upper[i] = basis[i] + times * atr[i];
      lower[i] = basis[i] - times * atr[i];
    }
    const events = merged(
      crossings(bars.close, upper, "break_up", null),
      crossings(bars.close, lower, null, "break_down"),
    );
    return { plots: { upper, basis, lower }, events };
  },
};
