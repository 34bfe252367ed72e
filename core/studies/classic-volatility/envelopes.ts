import { sma2 } from "../averages.ts";
import { scratch, source } from "../bars.ts";
import { F, float, N, period, src } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** Bands a fixed percentage above and below the average. */
export const envelopes: Study = {
  id: "envelopes",
  short: "Env",
  category: "volatility",
  aliases: "envelopes envelope ma bands percent",
  pane: false,
  digits: "price",
  title: ["n", "dev"],
  mt5: true,
  inputs: [period(14), float("dev", 0.1, 0.01, 50, 0.01), src],
  plots: [
    { key: "upper", kind: "line", color: 1, width: 1 },
    { key: "lower", kind: "line", color: 1, width: 1 },
  ],
  events: ["break_up", "break_down"],
  updates: "tail",
  compute(bars, inputs) {
    const average = sma2(source(bars, inputs.src), N(inputs, "n"));
    const part = F(inputs, "dev") / 100;
    const upper = scratch(bars.length);
    const lower = scratch(bars.length);
    for (let i = 0; i < bars.length; i++) {
      upper[i] = average[i] * (1 + part);
      lower[i] = average[i] * (1 - part);
    }
    const events = merged(
      crossings(bars.close, upper, "break_up", null),
      crossings(bars.close, lower, null, "break_down"),
    );
    return { plots: { upper, lower }, events };
  },
};
