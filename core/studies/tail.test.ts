/*
 * Checks when a study is computed in full, when over its newest bars alone, and when not at all.
 * `counting` wraps a computation and notes the number of bars in each pass, which tells a replay
 * from a full pass where the values would look alike. The caches in the tail code belong to the
 * module and outlive a test, so the studies here need ids of their own.
 */
import { expect, test } from "vitest";
import { ema2, sma2 } from "./averages.ts";
import { nul, scratch } from "./bars.ts";
import { StudyCache } from "./cache.ts";
import { period } from "./inputs.ts";
import type { Candle, StudyInputs } from "./records.ts";
import { scan } from "./replay.ts";
import type { Study } from "./study.ts";
import { inFull, onClosed, tailable, tailLength } from "./tail.ts";
import { realistic } from "./testing.ts";

const face = { short: "", category: "trend", aliases: "", pane: false, digits: 2, title: [], plots: [] } as const;

/** A study that tells how many bars each of its passes worked on. */
function counting(id: string, updates: Study["updates"], compute: Study["compute"]) {
  const passes: number[] = [];
  const study: Study = {
    ...face,
    id,
    inputs: [period(14)],
    updates,
    compute(bars, inputs, env) {
      passes.push(bars.length);
      return compute(bars, inputs, env);
    },
  };
  return { study, passes };
}

/**
 * The list is new but the closed candles remain the same objects. `tailable` compares the last
 * closed one by identity, so it takes the result for the same chart's.
 */
const withClose = (candles: Candle[], close: number) => candles.with(-1, { ...candles.at(-1)!, close });
const inputs: StudyInputs = { n: 14 };

test("a tick computes the newest bars only, and a new bar everything", () => {
  const { study, passes } = counting("tick", "tail", (bars) => ({ plots: { a: ema2(bars.close, 14) } }));
  // One period of 14 gives 3 * 14 + 60 = 102 bars to compute and 14 + 20 = 34 for `back`.
  expect(tailLength(study, inputs)).toEqual({ len: 102, back: 34 });
  const calc = tailable(study);
  const candles = realistic(112);

  // 110 candles are fewer than 102 + 9, so nothing is kept and both ticks take the full pass.
  for (const close of [1, 2]) calc(withClose(candles.slice(0, 110), close), inputs);
  expect(passes.splice(0)).toEqual([110, 110]);

  const bars = candles.slice(0, 111);
  // 111 candles are just enough: the first pass is recorded, the next two replay 102 bars. The
  // last value must be read at once, because a renewal writes into the same list.
  const values = [100, 200, 300].map((close) => calc(withClose(bars, close), inputs).plots.a.at(-1)!);
  expect(passes.splice(0)).toEqual([111, 102, 102]);
  // An average over 14 gives the newest close a weight of 2 / 15, so 100 more in price moves it by
  // about 13.33.
  expect(values[2] - values[1]).toBeCloseTo((100 * 2) / 15, 9);

  calc(candles, inputs);
  // A closed bar that the broker has corrected, and other inputs.
  calc(candles.with(100, { ...candles[100], close: 1 }), inputs);
  // The inputs are part of the key, so another period finds nothing kept. The corrected bar 100
  // above is among the newest 48 closed ones and changes the stamp.
  calc(candles, { n: 13 });
  expect(passes.splice(0)).toEqual([112, 112, 112]);
});

test("what a chart holds doesn't change when others ask for the same bars at another price", () => {
  const { study } = counting("shared", "tail", (bars) => ({ plots: { a: ema2(bars.close, 14) } }));
  const calc = tailable(study);
  const charts = realistic(200);
  // Cloned candles are equal but not identical. The stamp matches, and the differing object makes
  // `tailable` copy the kept result before renewing it, which leaves `held` alone.
  const others = structuredClone(withClose(charts, 1));
  const held = calc(charts, inputs).plots.a;
  const shown = [...held];
  expect(calc(others, inputs).plots.a.at(-1)).not.toBe(shown.at(-1));
  expect(held).toEqual(shown);
  expect(calc(charts, inputs).plots.a).toEqual(shown);
});

test("a study that cannot be replayed is computed in full every time", () => {
  // Zero during the first pass only, so that one records two averages and the replay meets one.
  let calls = 0;
  const unfit: [string, Study["compute"]][] = [
    ["another length", (bars) => ({ plots: { a: sma2(bars.close, 3), b: sma2(bars.close.slice(1), 3) } })],
    [
      "fewer averages",
      (bars) => ({ plots: { a: sma2(bars.close, 3), b: calls++ ? nul(bars.length) : sma2(bars.close, 5) } }),
    ],
    [
      "more averages",
      (bars) => ({ plots: { a: bars.length < 200 ? sma2(sma2(bars.close, 3), 3) : sma2(bars.close, 3) } }),
    ],
    ["a plot less", (bars) => ({ plots: { [bars.length < 200 ? "b" : "a"]: bars.close } })],
    [
      "a loop over nothing",
      (bars) => {
        scan(bars.length, bars.length, {}, () => {});
        return { plots: { a: bars.close } };
      },
    ],
  ];
  for (const [name, compute] of unfit) {
    const { study, passes } = counting(name, "tail", compute);
    const calc = tailable(study);
    const candles = realistic(300);
    for (const close of [1, 2, 3, 4]) expect(calc(withClose(candles, close), inputs).plots.a[298]).not.toBeNull();
    // An unfit study may show itself in the first pass or in the first replay. Either way null is
    // kept, and the last two calls go straight to all 300 bars.
    expect(passes.slice(-2), name).toEqual([300, 300]);
  }
});

test("closed bars are computed once; the forming one repeats their last value", () => {
  const { study, passes } = counting("closed", "closed", (bars) => ({ plots: { a: bars.close.slice() } }));
  const calc = onClosed(study);
  const candles = realistic(50);
  const first = calc(candles, inputs);
  expect(first.plots.a.slice(-2)).toEqual([candles[48].close, candles[48].close]);
  // The key leaves out the forming candle, so another price returns the very same object. The
  // server offset is in the key and forces a new pass.
  expect(calc(withClose(candles, 7), inputs)).toBe(first);
  expect(calc(candles, inputs, { serverOffsetHours: 2 })).not.toBe(first);
  expect(calc(candles.slice(0, 1), inputs).plots).toEqual({ a: [null] });
  expect(calc([], inputs).plots).toEqual({ a: [] });
  // The tick at price 7 adds no pass. With one candle or none there is no closed bar, so the study
  // gets zero bars and the cache is left out.
  expect(passes).toEqual([49, 49, 0, 0]);
});

test("results kept for later stay when other studies reuse the working memory", () => {
  const { study } = counting("long", "tail", (bars) => ({ plots: { a: sma2(bars.close, 14) } }));
  const candles = realistic(5000);
  // A copy, since the second call below finds this result under the same id and renews its list in
  // place.
  const first = tailable(study)(candles, inputs).plots.a.slice();
  // Fills scratch memory with -1; a kept list or average that still pointed there would show it.
  const other = counting("other", "whole", (bars) => ({ plots: { a: scratch(bars.length).fill(-1) } }));
  inFull(other.study)(candles, inputs);
  expect(tailable(study)(candles, inputs).plots.a).toEqual(first);
});

test("the cache drops what a new bar replaces, then the least recently used", () => {
  const cache = new StudyCache<number>(3);
  cache.set("a1", 1, "a bar 1", "a bar 0");
  cache.set("b1", 1, "b bar 1", "b bar 0");
  cache.set("a2", 2, "a bar 2", "a bar 1");
  // `a2` names "a bar 1" as its predecessor, which drops `a1`. Reading `b1` here also makes `a2`
  // the least recently used, so `d1`, the fourth entry, pushes it out.
  expect([cache.get("a1"), cache.get("b1"), cache.size]).toEqual([undefined, 1, 2]);
  cache.set("c1", 1, "c bar 1", "c bar 0");
  cache.set("d1", 1, "d bar 1", "d bar 0");
  expect([cache.get("a2"), cache.get("b1"), cache.get("d1")]).toEqual([undefined, 1, 1]);
});
