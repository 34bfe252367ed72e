/*
 * Splits price times volume into a rising and a falling series, sums each over n bars, and plots
 * the rising part as a percentage of both.
 */
import { sum } from "../averages.ts";
import { scratch, typical } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

/** The share of the money, price times tick volume, that moved on rising bars. */
export const mfi: Study = {
  id: "mfi",
  short: "MFI",
  category: "volume",
  aliases: "mfi money flow index",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  range: [0, 100],
  inputs: [period(14)],
  plots: [{ key: "mfi", kind: "line", color: 2 }],
  levels: () => [80, 20],
  events: ["overbought", "oversold"],
  updates: "tail",
  compute(bars, inputs) {
    const { volume } = bars;
    const n = N(inputs, "n");
    const price = typical(bars);
    const rising = scratch(bars.length);
    const falling = scratch(bars.length);
    // The first bar has no price to compare with; NaN makes the first sum wait until bar n.
    rising[0] = falling[0] = Number.NaN;
    for (let i = 1; i < bars.length; i++) {
      // An unchanged typical price counts on neither side.
      rising[i] = price[i] > price[i - 1] ? price[i] * volume[i] : 0;
      falling[i] = price[i] < price[i - 1] ? price[i] * volume[i] : 0;
    }
    const come = sum(rising, n);
    const gone = sum(falling, n);
    const line = scratch(bars.length);
    for (let i = 0; i < line.length; i++) {
      const all = come[i] + gone[i];
      // Without any flow the division would be 0 / 0; such a window is set to the middle, 50.
      line[i] = all === 0 ? 50 : (100 * come[i]) / all;
    }
    // The limits repeat those in `levels`; change both together.
    const events = merged(crossings(line, 80, "overbought", null), crossings(line, 20, null, "oversold"));
    return { plots: { mfi: line }, events };
  },
};
