/*
 * Turns short runs of narrow candles before a strong one into supply and demand zones. `basesOf`
 * collects the zones in the order of their strong candles, `followZones` derives plots, events and
 * the live zones from them, and `compute` draws the newest of those, faded once touched.
 */
import { atrOf } from "../averages.ts";
import type { Bars } from "../bars.ts";
import { F, float, int, N } from "../inputs.ts";
import type { StudyBox } from "../records.ts";
import { followZones, newestZones, type Zone, zone } from "../structure/zones.ts";
import type { Study } from "../study.ts";

const EVENTS = ["touch_demand", "touch_supply", "broken_demand", "broken_supply"] as const;

/** The narrow candles from which the market left with a strong one. */
export const sd: Study = {
  id: "sd",
  short: "S&D",
  category: "structure",
  aliases: "supply demand zones sd base rally drop",
  pane: false,
  digits: "price",
  title: ["mult"],
  inputs: [float("mult", 1.5, 0.5, 5, 0.1), int("max", 5, 1, 20)],
  plots: [
    { key: "demand", kind: "line", color: 3, width: 1, hide: true },
    { key: "supply", kind: "line", color: 1, width: 1, hide: true },
  ],
  events: EVENTS,
  updates: "closed",
  compute(bars, inputs) {
    const { events, under, over, live } = followZones(bars, basesOf(bars, F(inputs, "mult")), EVENTS);
    const boxes = newestZones(live, N(inputs, "max")).map(
      ({ i, top, bottom, over: above, touched }): StudyBox => ({
        ...{ i1: i, i2: null, top, bottom, faded: touched },
        ...(above ? { tone: "down", text: "Supply" } : { tone: "up", text: "Demand" }),
      }),
    );
    return { plots: { demand: under, supply: over }, events, draw: { boxes } };
  },
};

function basesOf(bars: Bars, times: number): Zone[] {
  const { open, high, low, close } = bars;
  const atr = atrOf(bars);
  const body = (i: number) => Math.abs(close[i] - open[i]);
  const range = (i: number) => high[i] - low[i];
  const bases: Zone[] = [];
  for (let t = 1; t < bars.length; t++) {
    // The range is measured against the average true range, the body against the candle's own
    // range: with a range of 5 the body has to exceed 3.
    const strong = range(t) > times * atr[t] && body(t) > 0.6 * range(t);
    if (!strong) continue;
    // Walks back over at most three narrow candles and widens the zone to their extremes. From a
    // strong bar 14 it can reach bar 11, which then becomes the zone's first bar.
    let i = t;
    let top = Number.NEGATIVE_INFINITY;
    let bottom = Number.POSITIVE_INFINITY;
    // A candle without a range doesn't count as narrow: its body of 0 isn't below half of 0.
    while (i > Math.max(0, t - 3) && body(i - 1) < 0.5 * range(i - 1)) {
      i--;
      top = Math.max(top, high[i]);
      bottom = Math.min(bottom, low[i]);
    }
    // Without a narrow candle `i` is still `t` and the bounds are infinite, so no zone is made.
    if (i < t) bases.push(zone(i, t, top, bottom, close[t] < open[t]));
  }
  return bases;
}
