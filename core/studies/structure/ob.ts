/*
 * Finds order blocks and follows them until a close goes through them. Swings lead to breaks, each
 * break to at most one block, and followZones takes the blocks through the bars to give the
 * events, the two plotted edges and the split into live and broken zones, which become boxes.
 */
import type { Bars } from "../bars.ts";
import { int, N, yesNo } from "../inputs.ts";
import type { StudyBox } from "../records.ts";
import type { Study } from "../study.ts";
import { type Break, breaksOf } from "./breaks.ts";
import { swingsOf } from "./swings.ts";
import { followZones, newestZones, type Zone, zone } from "./zones.ts";

/**
 * followZones reads these by position: touched under, touched over, broken under, broken over the
 * market. Changing the order would give events the wrong names.
 */
const EVENTS = ["retest_bull", "retest_bear", "broken_bull", "broken_bear"] as const;

/** The last candle against the move that broke the structure: where its large orders may still lie. */
export const ob: Study = {
  id: "ob",
  short: "OB",
  category: "structure",
  aliases: "smc order block blocks ob institutional",
  pane: false,
  digits: "price",
  title: ["wing"],
  inputs: [int("wing", 3, 1, 20), int("max", 6, 1, 30), yesNo("broken", "no")],
  plots: [
    { key: "bull", kind: "line", color: 3, width: 1, hide: true },
    { key: "bear", kind: "line", color: 1, width: 1, hide: true },
  ],
  events: EVENTS,
  updates: "closed",
  compute(bars, inputs) {
    const wing = N(inputs, "wing");
    const max = N(inputs, "max");
    const { breaks } = breaksOf(bars, swingsOf(bars, wing), wing);
    const blocks = breaks.map((one) => blockOf(bars, one)).filter((block) => block !== null);
    // Zones have to come in the order in which they were made. They do, as breaksOf gives at most
    // one break a bar, in bar order.
    const { events, over, under, live, broken } = followZones(bars, blocks, EVENTS);

    const box = ({ i, end, top, bottom, over: bear }: Zone): StudyBox => {
      const place = { i1: i, i2: end, top, bottom, tone: bear ? "down" : "up" } as const;
      return end === null ? { ...place, text: bear ? "Bear OB" : "Bull OB" } : { ...place, text: "OB", faded: true };
    };
    // The limit holds for each side and each group: a max of 6 allows 12 live boxes, and 12 broken
    // ones besides.
    const boxes = [...(inputs.broken === "yes" ? newestZones(broken, max) : []), ...newestZones(live, max)].map(box);
    return { plots: { bull: under, bear: over }, events, draw: { boxes } };
  },
};

/**
 * Looks back from the bar before the break over at most 12 bars, and gives null when none closed
 * against the move. A candle that closes at its open doesn't count. The zone spans the whole
 * candle, wicks included: one from 13 to 12 with a low of 11 gives 11 to 13.
 */
function blockOf({ open, high, low, close }: Bars, { at, bull }: Break): Zone | null {
  for (let i = at - 1; i >= Math.max(0, at - 12); i--) {
    if (bull ? close[i] < open[i] : close[i] > open[i]) return zone(i, at, high[i], low[i], !bull);
  }
  return null;
}
