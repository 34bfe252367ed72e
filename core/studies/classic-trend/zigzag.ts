import { type Bars, nul } from "../bars.ts";
import { F, float, N, period } from "../inputs.ts";
import { rolling } from "../series.ts";
import type { Study } from "../study.ts";

interface Pivot {
  i: number;
  price: number;
  high: boolean;
}

/** The newest swing may still move: its bar is replaced when the market goes further the same way. */
export const zigzag: Study = {
  id: "zigzag",
  short: "ZigZag",
  category: "trend",
  aliases: "zigzag zig zag swing",
  pane: false,
  digits: "price",
  title: ["depth"],
  mt5: true,
  inputs: [period(12, "depth"), float("dev", 0.1, 0, 20, 0.05)],
  plots: [{ key: "zz", kind: "line", color: 2, width: 1.5 }],
  events: ["new_high", "new_low"],
  updates: "whole",
  compute(bars, inputs) {
    const depth = N(inputs, "depth");
    const pivots = pivotsOf(bars, depth, F(inputs, "dev") / 100);
    const line = nul(bars.length);
    let from = pivots[0];
    for (const to of pivots) {
      const step = (to.price - from.price) / (to.i - from.i);
      for (let i = from.i + 1; i < to.i; i++) line[i] = from.price + step * (i - from.i);
      line[to.i] = to.price;
      from = to;
    }
    // A swing is known once `depth` bars have left it standing.
    const events = pivots.map(({ i, high }) => ({ i: i + depth, key: high ? "new_high" : "new_low" }));
    return { plots: { zz: line }, events };
  },
};

/** Highs and lows in turn, each the extreme of `depth` bars on both sides and `share` of the price from the last one. */
function pivotsOf({ high, low, length }: Bars, depth: number, share: number): Pivot[] {
  const highest = rolling(high, 2 * depth + 1, true);
  const lowest = rolling(low, 2 * depth + 1, false);
  const pivots: Pivot[] = [];
  const consider = (pivot: Pivot) => {
    const last = pivots.at(-1);
    if (last?.high === pivot.high) {
      const further = pivot.high ? pivot.price > last.price : pivot.price < last.price;
      if (further) pivots[pivots.length - 1] = pivot;
    } else if (!last || Math.abs(pivot.price - last.price) >= last.price * share) {
      pivots.push(pivot);
    }
  };
  for (let i = depth; i < length - depth; i++) {
    if (high[i] >= highest[i + depth]) consider({ i, price: high[i], high: true });
    if (low[i] <= lowest[i + depth]) consider({ i, price: low[i], high: false });
  }
  return pivots;
}
