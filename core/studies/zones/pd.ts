/*
 * Plots the midpoint between the highest high and the lowest low of a moving window of `look`
 * bars, and reports closes that cross it. Only the newest window is drawn, as one box above the
 * midpoint and one below.
 */
import { nul } from "../bars.ts";
import { int, N } from "../inputs.ts";
import type { StudyBox } from "../records.ts";
import { crossings, rolling } from "../series.ts";
import type { Study } from "../study.ts";

/** The dear and the cheap half of where the market has been. */
export const pd: Study = {
  id: "pd",
  short: "P/D",
  category: "structure",
  aliases: "premium discount equilibrium smc range",
  pane: false,
  digits: "price",
  title: ["look"],
  inputs: [int("look", 50, 5, 500)],
  plots: [{ key: "eq", kind: "line", color: 4, width: 1, dash: 1 }],
  events: ["to_premium", "to_discount"],
  updates: "closed",
  compute(bars, inputs) {
    const look = N(inputs, "look");
    const last = bars.length - 1;
    const highest = rolling(bars.high, look, true);
    const lowest = rolling(bars.low, look, false);
    const eq = nul(bars.length);
    // Starts at the first bar with a full window: with `look` at 5, indexes 0 to 3 stay null.
    for (let i = look - 1; i < eq.length; i++) eq[i] = (highest[i] + lowest[i]) / 2;

    const boxes: StudyBox[] = [];
    if (last >= look - 1) {
      const place = { i1: last - look + 1, i2: null };
      // The middle itself belongs to neither half.
      const edge = 0.025 * (highest[last] - lowest[last]);
      // A window from 3 to 5 has its middle at 4 and an `edge` of 0.05, so the boxes stop at 4.05
      // and 3.95.
      boxes.push(
        { ...place, top: highest[last], bottom: eq[last] + edge, tone: "down", text: "Premium" },
        { ...place, top: eq[last] - edge, bottom: lowest[last], tone: "up", text: "Discount" },
      );
    }
    return { plots: { eq }, events: crossings(bars.close, eq, "to_premium", "to_discount"), draw: { boxes } };
  },
};
