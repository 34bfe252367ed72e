import { atrOf } from "../averages.ts";
import { type Bars, nul } from "../bars.ts";
import { F, float, int, N } from "../inputs.ts";
import type { StudyEvent, StudyHLine } from "../records.ts";
import type { Study } from "../study.ts";
import { type Swing, swingsOf } from "./swings.ts";
import { Watch, type Watched } from "./watch.ts";

interface EqualLevel extends Watched {
  /** The bar of the earlier swing. */
  i1: number;
  /** The bar whose close makes the later swing known. */
  made: number;
}

/** Swings that turned at the same price: many stops lie beyond them. */
export const eqhl: Study = {
  id: "eqhl",
  short: "EQH/EQL",
  category: "structure",
  aliases: "smc equal highs equal lows eqh eql double top double bottom liquidity",
  pane: false,
  digits: "price",
  title: ["wing"],
  inputs: [int("wing", 3, 1, 20), float("tol", 0.1, 0.01, 2, 0.01)],
  plots: [
    { key: "eqh", kind: "line", color: 1, width: 1, hide: true },
    { key: "eql", kind: "line", color: 0, width: 1, hide: true },
  ],
  events: ["eqh_taken", "eql_taken"],
  updates: "closed",
  compute(bars, inputs) {
    const { high, low } = bars;
    const levels = equalLevels(bars, N(inputs, "wing"), F(inputs, "tol"));
    const eqh = nul(bars.length);
    const eql = nul(bars.length);
    const events: StudyEvent[] = [];
    const taken: StudyHLine[] = [];
    const line = ({ over, at, i1 }: EqualLevel, i2: number | null): StudyHLine => ({
      ...{ v: at, i1, i2, dash: i2 === null ? 1 : 2 },
      ...(over ? { tone: "down", text: "EQH" } : { tone: "up", text: "EQL" }),
    });
    const watch = new Watch<EqualLevel>();
    let next = 0;
    for (let t = 0; t < bars.length; t++) {
      watch.meet(high[t], low[t], (level) => {
        const beyond = level.over ? high[t] > level.at : low[t] < level.at;
        if (!beyond) return false;
        events.push({ i: t, key: level.over ? "eqh_taken" : "eql_taken" });
        taken.push(line(level, t));
        return true;
      });
      for (; levels[next]?.made === t; next++) watch.add(levels[next]);
      if (watch.over) eqh[t] = watch.over.at;
      if (watch.under) eql[t] = watch.under.at;
    }
    const live = watch.all.slice(-8).map((level) => line(level, null));
    return { plots: { eqh, eql }, events, draw: { hlines: [...taken.slice(-6), ...live] } };
  },
};

/** Pairs each swing with the newest of the six before it that turned at its price, if nothing went further between. */
function equalLevels(bars: Bars, wing: number, times: number): EqualLevel[] {
  const { high, low } = bars;
  const atr = atrOf(bars);
  const levels: EqualLevel[] = [];
  const highs: Swing[] = [];
  const lows: Swing[] = [];
  for (const swing of swingsOf(bars, wing)) {
    const over = swing.high;
    const earlier = over ? highs : lows;
    // While there is no average true range yet, only the very same price counts as equal.
    const tolerance = times * atr[swing.i] || 0;
    for (const { i: i1, price } of earlier.slice(-6).reverse()) {
      if (Math.abs(price - swing.price) > tolerance) continue;
      const at = over ? Math.max(price, swing.price) : Math.min(price, swing.price);
      let i = i1 + 1;
      while (i < swing.i && (over ? high[i] <= at + tolerance : low[i] >= at - tolerance)) i++;
      if (i < swing.i) continue;
      levels.push({ i1, made: swing.i + wing, over, at });
      break;
    }
    earlier.push(swing);
  }
  return levels;
}
