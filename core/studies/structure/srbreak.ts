/*
 * Holds swings as support and resistance until a close passes them, so many levels may stand at
 * once and one bar may break several. Each bar first adds the swings that have become known, then
 * meets the levels within its reach, and last plots the newest one left on either side. Broken
 * levels are kept apart, to be drawn next to those still standing.
 */
import { nul } from "../bars.ts";
import { int, N } from "../inputs.ts";
import type { StudyEvent, StudyHLine, StudyMark } from "../records.ts";
import type { Study } from "../study.ts";
import { swingsOf } from "./swings.ts";
import { Watch, type Watched } from "./watch.ts";

interface Level extends Watched {
  /**
   * The bar of the swing, where the drawn line begins.
   */
  i: number;
  /** The bar that closed beyond it. */
  end: number | null;
}

/** Every wide swing holds as a level until a bar closes beyond it. */
export const srbreak: Study = {
  id: "srbreak",
  short: "S/R Break",
  category: "levels",
  aliases: "support resistance breaks sr s/r levels breakout",
  pane: false,
  digits: "price",
  title: ["wing"],
  inputs: [int("wing", 15, 2, 60), int("max", 4, 1, 20)],
  plots: [
    { key: "res", kind: "line", color: 1, width: 1, hide: true },
    { key: "sup", kind: "line", color: 0, width: 1, hide: true },
  ],
  events: ["break_up", "break_down"],
  updates: "closed",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const wing = N(inputs, "wing");
    const max = N(inputs, "max");
    const swings = swingsOf(bars, wing);
    const res = nul(bars.length);
    const sup = nul(bars.length);
    const events: StudyEvent[] = [];
    const marks: StudyMark[] = [];
    const broken: Level[] = [];
    const watch = new Watch<Level>();
    let next = 0;
    for (let t = 0; t < bars.length; t++) {
      // A swing on bar 2 with a wing of 2 joins on bar 5. Adding comes before meeting, so that
      // this bar can already break it.
      for (; next < swings.length && swings[next].i + wing < t; next++) {
        const { i, price, high: over } = swings[next];
        watch.add({ i, over, at: price, end: null });
      }
      watch.meet(high[t], low[t], (level) => {
        // The watch picks levels by the bar's high and low, but only a close strictly beyond ends
        // one; a wick leaves it standing. No break is missed, since a close beyond a level means
        // that the high or low reached it too.
        const beyond = level.over ? close[t] > level.at : close[t] < level.at;
        if (!beyond) return false;
        level.end = t;
        broken.push(level);
        // Every level tells its own break: a close of 7 over levels at 5 and 6 gives two events
        // and two marks on the same bar.
        events.push({ i: t, key: level.over ? "break_up" : "break_down" });
        if (level.over) marks.push({ i: t, v: low[t], dir: 1, tone: "up", text: "B" });
        else marks.push({ i: t, v: high[t], dir: -1, tone: "down", text: "B" });
        return true;
      });
      if (watch.over) res[t] = watch.over.at;
      if (watch.under) sup[t] = watch.under.at;
    }

    // Takes up to max levels from each side, so that many resistances can't crowd out the
    // supports. With a max of 4, at most 16 lines are drawn: 4 a side, broken and standing.
    const newest = (levels: Level[]) => [
      ...levels.filter(({ over }) => over).slice(-max),
      ...levels.filter(({ over }) => !over).slice(-max),
    ];
    const hlines = [...newest(broken), ...newest(watch.all)].map(({ i, at, end, over }): StudyHLine => {
      const line = { v: at, i1: i, i2: end, tone: over ? "down" : "up" } as const;
      return end === null ? { ...line, text: over ? "R" : "S", dash: 0 } : { ...line, dash: 2 };
    });
    return { plots: { res, sup }, events, draw: { hlines, marks: marks.slice(-30) } };
  },
};
