/*
 * Checks the backtest in two ways: whole runs over generated candles against figures worked out
 * separately, and single trades on a handful of candles made by hand. The hand-made cases share
 * one helper, which puts a quiet stretch before the signal so that stop and target are known in
 * advance. They cover the spread, gaps, signals that come too late and figures without a value.
 */
import { expect, test } from "vitest";
import type { Row } from "../studies/testing.ts";
import { type BacktestOptions, type BacktestRule, backtest } from "./backtest.ts";
import { brokerCandles, walk } from "./testing.ts";

const options: BacktestOptions = { sl_atr: 1.5, rr: 2, spread_points: 2, point: 0.01, side: "both" };

// The figures stand in the order in which the test lists them. In the second row, 2 wins of 2
// against 20 losses of 1 give a factor of 4 / 20 = 0.2 and a total of -16.
test.each<[BacktestRule, BacktestOptions["side"], number, (number | null)[]]>([
  [{ name: "ma_cross", fast: 5, slow: 20 }, "long", 12, [17, 47.1, 1.63, 5.66, 3, 3]],
  [{ name: "rsi_reversal", period: 7, low: 30, high: 70 }, "short", 4, [22, 9.1, 0.2, -16, 16, 12]],
  [{ name: "breakout", lookback: 20 }, "both", 8, [20, 40, 1.33, 4, 3, 3]],
])("%o gives what a separate script finds", (rule, side, seed, expected) => {
  const result = backtest(walk(700, seed), rule, { ...options, side });
  const { trades, win_rate_pct, profit_factor, total_r, max_drawdown_r, longest_losing_streak } = result;
  expect([trades, win_rate_pct, profit_factor, total_r, max_drawdown_r, longest_losing_streak]).toEqual(expected);
});

/** Every candle before the trade has a true range of 2; with a spread of 0.5, the stop is 2 away and the target 4. */
function traded(signal: Row, ...after: Row[]) {
  // The signal has index 20 and is held against the five quiet candles before it, with highs of
  // 101 and lows of 99. The closing 100 is the forming candle, which the backtest drops.
  const candles = brokerCandles([...new Array(20).fill([100, 101, 99, 100]), signal, ...after, 100]);
  return backtest(candles, { name: "breakout", lookback: 5 }, { ...options, sl_atr: 1, spread_points: 50 });
}
const UP = [100, 102, 100, 102];
const DOWN = [100, 100, 98, 98];

// The long enters at 102 + 0.5, with its stop at 100.5 and its target at 106.5. The short enters
// at 98, with 100 and 94. Left open, it buys back at 95 + 0.5 and wins 2.5 / 2 = 1.25.
test.each([
  [
    "a long pays the spread on its way in",
    UP,
    [102, 106.5, 101, 104],
    { entry: 102.5, exit: 106.5, r: 2, exit_by: "tp" },
  ],
  ["a candle that reaches both is the stop", UP, [102, 110, 100.5, 104], { exit: 100.5, r: -1, exit_by: "sl" }],
  ["a short is stopped by the ask", DOWN, [98, 99.5, 97, 98], { entry: 98, exit: 100, exit_by: "sl" }],
  ["a short still open pays the spread at the end", DOWN, [98, 99, 94, 95], { exit: 95, r: 1.25, exit_by: "end" }],
])("%s", (_name, signal, next, trade) => {
  expect(traded(signal, next).list).toMatchObject([trade]);
});

test("a candle that opens beyond the stop closes the position there", () => {
  // The first candle's ask gets to 99.5 only. The second opens at an ask of 103.5, so the loss is
  // 5.5 / 2 = 2.75 risks.
  const { list, total_r } = traded(DOWN, [98, 99, 97, 98], [103, 104, 99, 103]);
  expect([list, total_r]).toMatchObject([[{ entry: 98, exit: 103.5, r: -2.75, exit_by: "sl" }], -2.75]);
});

test("a signal on the candle on which the trade before ended is not taken, but counted", () => {
  // Reaches the target of 106.5 and also closes above the earlier highs, which makes it a new
  // signal.
  const target: Row = [102, 107, 101, 107];
  expect(traded(UP, target, [107, 108, 106, 107])).toMatchObject({ trades: 1, left_out: 1 });
  // No candle has closed since on which it could have been entered.
  expect(traded(UP, target)).toMatchObject({ trades: 1, left_out: 0 });
});

test("figures that need a trade, or a loss, are null without one", () => {
  // The signal's candle is the last closed one: there is none to enter on.
  expect(traded(UP)).toMatchObject({
    trades: 0,
    win_rate_pct: null,
    profit_factor: 0,
    expectancy_r: null,
    avg_win_r: null,
  });
  expect(traded(UP, [102, 107, 101, 104])).toMatchObject({ profit_factor: null, avg_win_r: 2, avg_loss_r: null });
});
