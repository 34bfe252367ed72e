import { sma2 } from "../averages.ts";
import { type Bars, type Prices, type Series, scratch, typical } from "../bars.ts";
import { N, period } from "../inputs.ts";
import { carried } from "../replay.ts";
import { crossings, merged } from "../series.ts";
import type { Study } from "../study.ts";

export const cci: Study = {
  id: "cci",
  short: "CCI",
  category: "momentum",
  aliases: "cci commodity channel index",
  pane: true,
  digits: 2,
  title: ["n"],
  mt5: true,
  inputs: [period(14)],
  plots: [{ key: "cci", kind: "line", color: 2 }],
  levels: () => [100, 0, -100],
  events: ["above_100", "below_minus_100", "zero_up", "zero_down"],
  updates: "tail",
  compute(bars, inputs) {
    const line = cciOf(bars, N(inputs, "n"));
    const events = merged(
      crossings(line, 100, "above_100", null),
      crossings(line, -100, null, "below_minus_100"),
      crossings(line, 0, "zero_up", "zero_down"),
    );
    return { plots: { cci: line }, events };
  },
};

/** How far the typical price lies from its average, against how far it usually does. */
export function cciOf(bars: Bars<Prices>, n: number): Series {
  const price = typical(bars);
  const average = sma2(price, n);
  const distance = meanDistance(price, average, n);
  const line = scratch(bars.length);
  for (let i = 0; i < line.length; i++) {
    line[i] = distance[i] === 0 ? 0 : (price[i] - average[i]) / (0.015 * distance[i]);
  }
  return line;
}

/** How far the last n values lie from the newest average, on average. */
function meanDistance(values: Series, average: Series, n: number): Series {
  // Every bar measures its whole window afresh; as a running routine it does so for the forming bar alone on a tick.
  return carried(
    (_, n, out, from, to) => {
      for (let i = from; i < to; i++) {
        const centre = average[i];
        let sum = 0;
        for (let j = Math.max(0, i - n + 1); j <= i; j++) sum += Math.abs(values[j] - centre);
        out[i] = sum / n;
      }
    },
    values,
    n,
    [],
  );
}
