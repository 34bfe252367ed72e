/*
 * Takes the highest high and the lowest low of the last `look` bars as the two ends of a move and
 * measures retracement levels back from the later one. `compute` fills two hidden plots from that
 * end on, so that `crossings` can report closes through 38.2 % and 61.8 %, and draws seven lines
 * from the bar where the move began.
 */
import { nul } from "../bars.ts";
import { int, N } from "../inputs.ts";
import type { StudyHLine } from "../records.ts";
import { crossings, merged, rollingBar } from "../series.ts";
import type { Study } from "../study.ts";

/** How far the market may come back from the largest move in sight: 0 % where it ended, 100 % where it began. */
export const fibo: Study = {
  id: "fibo",
  short: "Auto Fib",
  category: "levels",
  aliases: "auto fibonacci fib retracement golden pocket 618",
  pane: false,
  digits: "price",
  title: ["look"],
  inputs: [int("look", 100, 10, 1000)],
  plots: [
    { key: "f382", kind: "line", color: 2, width: 1, hide: true },
    { key: "f618", kind: "line", color: 2, width: 1, hide: true },
  ],
  events: ["cross_618_up", "cross_618_down", "cross_382_up", "cross_382_down"],
  updates: "closed",
  compute(bars, inputs) {
    const { high, low, close } = bars;
    const n = bars.length;
    const f382 = nul(n);
    const f618 = nul(n);
    if (n < 3) return { plots: { f382, f618 } };

    const look = N(inputs, "look");
    const top = rollingBar(high, look, true)[n - 1];
    const bottom = rollingBar(low, look, false)[n - 1];
    const range = high[top] - low[bottom];
    // A low of 10 before a high of 20 puts 0.382 at 20 - 3.82 = 16.18; with the high first it is
    // 10 + 3.82 = 13.82.
    const level = (ratio: number) => (bottom < top ? high[top] - range * ratio : low[bottom] + range * ratio);
    const begins = Math.min(top, bottom);
    const ends = Math.max(top, bottom);
    // Starts at the later extreme, as the move has no end before it; earlier entries stay null.
    f382.fill(level(0.382), ends);
    f618.fill(level(0.618), ends);

    const hlines = [0, 0.236, 0.382, 0.5, 0.618, 0.786, 1].map(
      (ratio): StudyHLine => ({
        v: level(ratio),
        i1: begins,
        i2: null,
        tone: ratio === 0.5 || ratio === 0.618 ? 4 : 2,
        text: `${Number((ratio * 100).toFixed(1))}%`,
        dash: ratio === 0 || ratio === 1 ? 0 : 1,
      }),
    );
    const events = merged(
      crossings(close, f618, "cross_618_up", "cross_618_down"),
      crossings(close, f382, "cross_382_up", "cross_382_down"),
    );
    return { plots: { f382, f618 }, events, draw: { hlines } };
  },
};
