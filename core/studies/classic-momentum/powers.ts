/*
 * Builds two studies from one template: the distance of a bar's high, or of its low, from the
 * exponential average of the closes, with events at zero.
 */
import { ema2 } from "../averages.ts";
import { N, period } from "../inputs.ts";
import { crossings, sub } from "../series.ts";
import type { Study } from "../study.ts";

/** How far buyers push the price above its average. */
export const bulls = power("bulls", "Bulls", "high", 3);

/** How far sellers push it below. */
export const bears = power("bears", "Bears", "low", 1);

/**
 * A function declaration is hoisted, which lets the constants above call it; as a const arrow
 * function it would fail when the module loads.
 */
function power(id: string, short: string, field: "high" | "low", color: 1 | 3): Study {
  return {
    id,
    short,
    category: "momentum",
    aliases: `${id} power elder`,
    pane: true,
    digits: "price",
    title: ["n"],
    mt5: true,
    inputs: [period(13)],
    plots: [{ key: id, kind: "hist", color }],
    levels: () => [0],
    events: ["zero_up", "zero_down"],
    updates: "tail",
    compute(bars, inputs) {
      // A bar wholly above the average makes both studies positive.
      const line = sub(bars[field], ema2(bars.close, N(inputs, "n")));
      return { plots: { [id]: line }, events: crossings(line, 0, "zero_up", "zero_down") };
    },
  };
}
