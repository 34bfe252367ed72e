/*
 * Checks the grid backtest from its levels to the figures of a replay. Most tests vary one base
 * grid, feed it a few made candles and compare the run that takes each candle's low first, the
 * high first, or both. Longer walks are held against fixed figures, and the last tests cover
 * pauses, level counts and refusals. Amounts follow from the base grid: a move of 1.0 makes 100 *
 * 0.1 = 10 on one position.
 */
import { expect, test, vi } from "vitest";
import { gridBacktest, gridLevels } from "./grid-backtest.ts";
import type { GridReplaySpec } from "./grid-replay.ts";
import { brokerCandles, walk } from "./testing.ts";

const grid: GridReplaySpec = {
  side: "BUY",
  upper: 102,
  lower: 97,
  step: 1,
  volume: 0.1,
  take: 1,
  spread: 0,
  moneyPerPrice: 100,
  capital: 1000,
  swapPerLotNight: -7,
};
const atOnce = async () => {};

test("gaps fill and close at the open, and levels above the first price wait", async () => {
  const days = brokerCandles([100.5, 97.5, 100], 24 * 60);
  // The worst moment is at a bid of 97.5: three entries at 98 lose 0.5 each, so -15. The two
  // closes make 20 each, and the position of level 100 stays open, 20 ahead. Three positions over
  // one midnight cost 3 * -7 * 0.1 = -2.1.
  const { low_first } = await gridBacktest(days, { ...grid, spread: 0.5 }, atOnce);
  // 100, 99 and 98 fill at the ask of 98; a day later 98 and 99 close at 100.
  expect(low_first).toMatchObject({
    gap_fills: 2,
    gap_closes: 1,
    cycles: 2,
    realized: 40,
    max_open: 3,
    worst_floating: -15,
    worst_floating_time: days[1].time,
    lowest_equity: 985,
    open_at_end: 1,
    floating_at_end: 20,
    oldest_open_hours: 24,
    nights_held: 3,
    swap_estimate: -2.1,
    hold_hours: { median: 24, p95: 24, longest: 24 },
  });
});

test.each([
  ["BUY", 1, 0],
  ["SELL", 0, 1],
] as const)("what came first inside a candle decides a %s grid's cycle", async (side, lowFirst, highFirst) => {
  // A BUY must fill at 1.1 before the high can close it, a SELL at 1.101 before the low can.
  const candles = brokerCandles([1.1005, [1.1005, 1.101, 1.1, 1.1005]]);
  // A price that just touches counts, though 1.1 + 0.001 is a hair above 1.101 in binary.
  const result = await gridBacktest(
    candles,
    { ...grid, side, upper: 1.101, lower: 1.1, step: 0.001, take: 0.001 },
    atOnce,
  );
  expect([result.low_first.cycles, result.high_first.cycles]).toEqual([lowFirst, highFirst]);
});

test("a grid that the price never reaches has no worst moment", async () => {
  // Extremes start at zero or at the capital with a null time, and are dated only once something
  // passes them.
  expect(await gridBacktest(brokerCandles([110, 111]), grid, atOnce)).toMatchObject({
    pct_time_above: 100,
    high_first: { max_open_time: null, lowest_equity: 1000, lowest_equity_time: null, hold_hours: { median: null } },
  });
});

test.each([
  ["BUY", 0.25, 420, 3, [239, 672.3, -418.4, 16, 926.6, 8, 143, -8.4, 0, 91, 294]],
  ["SELL", 1, 700, 4, [4, 40, -1312.3, 11, -272.3, 0, 314, -1228.7, 5, 5, 5]],
  ["SELL", 0.1, 700, 8, [328, 328, -1841.7, 21, -513.7, 0, 402, -1617, 1, 11, 82]],
] as const)(
  "a %s grid that takes %d gives what a script finds that tries every level on every move",
  async (side, take, count, seed, expected) => {
    // A step of 0.25 makes 21 levels, so a `max_open` of 21 means that every level was held at
    // once.
    const { low_first: run } = await gridBacktest(
      walk(count, seed),
      { ...grid, side, take, step: 0.25, spread: 0.02 },
      atOnce,
    );
    const { cycles, realized, worst_floating, max_open, lowest_equity, gap_closes, nights_held, floating_at_end } = run;
    // The order must match the rows above; the hold hours come last, as median, p95 and longest.
    expect([
      cycles,
      realized,
      worst_floating,
      max_open,
      lowest_equity,
      gap_closes,
      nights_held,
      floating_at_end,
      ...Object.values(run.hold_hours),
    ]).toEqual(expected);
  },
);

test("a grid that has used up its capital earns nothing a year, however well it goes on", async () => {
  const days = brokerCandles([102, 97, 90, 104], 24 * 60);
  // Five levels fill at 97 across the gap and lose 7 each at 90: 5 * 7 * 10 = 350. That brings
  // this capital to exactly 0, which counts as gone, while 351 leaves 1.
  const { low_first: run } = await gridBacktest(days, { ...grid, capital: 350 }, atOnce);
  expect(run).toMatchObject({ capital_gone_time: days[2].time, lowest_equity: 0, realized_per_year: null });
  const { low_first: richer } = await gridBacktest(days, { ...grid, capital: 351 }, atOnce);
  expect(richer).toMatchObject({ capital_gone_time: null, realized_per_year: expect.any(Number) });
});

test("few candles with many cycles still leave room for others", async () => {
  const pause = vi.fn(atOnce);
  // With 1001 levels, a candle brings about 1,000 cycles. Counting candles alone would pause just
  // once in each of the two replays.
  await gridBacktest(brokerCandles(new Array(100).fill([100, 103, 96, 100])), { ...grid, step: 0.005 }, pause);
  expect(pause.mock.calls.length).toBeGreaterThan(8);
});

test("the lowest level is kept when it lies on the steps", () => {
  expect(gridLevels({ ...grid, upper: 2000.3, lower: 2000.1, step: 0.1 })).toEqual([2000.3, 2000.2, 2000.1]);
  // 5 / 3 rounds to 2 steps, but that level would be 96, below the lower bound, so it is dropped.
  expect(gridLevels({ ...grid, step: 3 })).toEqual([102, 99]);
  expect(gridLevels({ ...grid, upper: 2000, lower: 1 })).toHaveLength(2000);
});

test.each([
  [{ lower: 102 }, "upper must be above lower"],
  [{ take: 0 }, "step, take and volume must be positive"],
  [{ spread: -1 }, "spread cannot be negative"],
  [{ upper: 2001, lower: 1 }, "that is 2001 levels; a grid here holds up to 2000"],
  [{ step: 1e-10 }, "that is 50000000001 levels"],
  [{}, "a grid backtest needs candles"],
])("%o is refused", async (change, message) => {
  // The grid is checked before the candles, so the empty list matters only to the row without a
  // change.
  await expect(gridBacktest([], { ...grid, ...change }, atOnce)).rejects.toThrow(message);
});
