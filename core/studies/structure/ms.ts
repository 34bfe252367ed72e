/*
 * Turns swings and the closes beyond them into two price lines, events and drawings. The swings
 * feed two separate paths: breaksOf walks the bars against them to find breaks and the prices
 * still unbroken, while labelsOf compares them with each other, so a swing gets its label whether
 * or not it is ever broken.
 */
import { int, N, yesNo } from "../inputs.ts";
import type { StudyHLine, StudyMark } from "../records.ts";
import type { Study } from "../study.ts";
import { breaksOf } from "./breaks.ts";
import { type Swing, swingsOf } from "./swings.ts";

export const ms: Study = {
  id: "ms",
  short: "Structure",
  category: "structure",
  popular: true,
  aliases: "smc market structure bos choch break of structure change of character swing hh hl lh ll",
  pane: false,
  digits: "price",
  title: ["wing"],
  inputs: [int("wing", 3, 1, 20), yesNo("labels", "yes")],
  plots: [
    { key: "res", kind: "line", color: 1, width: 1, hide: true },
    { key: "sup", kind: "line", color: 0, width: 1, hide: true },
  ],
  events: ["bos_up", "bos_down", "choch_up", "choch_down"],
  updates: "closed",
  compute(bars, inputs) {
    const wing = N(inputs, "wing");
    const swings = swingsOf(bars, wing);
    // Both calls need the same wing, since breaksOf uses it to hold a swing back until it can be
    // known. A smaller one here would let bars break swings that nobody could see yet.
    const { breaks, res, sup } = breaksOf(bars, swings, wing);
    const events = breaks.map(({ at, bull, choch }) => {
      if (choch) return { i: at, key: bull ? "choch_up" : "choch_down" };
      return { i: at, key: bull ? "bos_up" : "bos_down" };
    });
    // Only the newest 24 breaks are drawn, but events keeps them all.
    const hlines = breaks.slice(-24).map(
      ({ swing, at, bull, choch }): StudyHLine => ({
        v: swing.price,
        i1: swing.i,
        i2: at,
        tone: bull ? "up" : "down",
        text: choch ? "CHoCH" : "BOS",
        dash: choch ? 0 : 1,
      }),
    );
    const draw = inputs.labels === "no" ? { hlines } : { hlines, marks: labelsOf(swings).slice(-40) };
    return { plots: { res, sup }, events, draw };
  },
};

/** Each swing against the one of its kind before it: higher or lower high, higher or lower low. */
function labelsOf(swings: readonly Swing[]): StudyMark[] {
  const marks: StudyMark[] = [];
  // NaN means that no swing of this kind has come yet; the first of each kind is remembered but
  // gets no label.
  const last = { high: Number.NaN, low: Number.NaN };
  for (const { i, price, high } of swings) {
    const kind = high ? "high" : "low";
    const before = last[kind];
    last[kind] = price;
    if (Number.isNaN(before)) continue;
    // An equal price counts as lower: highs of 8 and 8 give LH, lows of 2 and 2 give LL.
    const higher = price > before;
    const text = `${higher ? "H" : "L"}${high ? "H" : "L"}`;
    marks.push({ i, v: price, dir: high ? -1 : 1, tone: higher ? "up" : "down", text });
  }
  return marks;
}
