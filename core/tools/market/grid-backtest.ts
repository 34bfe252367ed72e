/*
 * Replays a grid of limit orders over past candles and reports what it would have earned and
 * risked. The tool checks the request and gathers the symbol's prices and account figures into one
 * spec, then has the grid replayed under two assumptions about the order of high and low. Both
 * runs are put into the same outward form, and cautions are derived from the two together. The
 * result goes back to the caller and, if a strategy was named, is also stored with it as JSON.
 */
import { setImmediate } from "node:timers/promises";
import { z } from "zod";
import { type GridBacktestResult, gridBacktest, gridLevels } from "../../analysis/grid-backtest.ts";
import { type GridReplayRun, YEAR } from "../../analysis/grid-replay.ts";
import { dayKey } from "../../analysis/performance/days.ts";
import { round, roundOrNull } from "../../analysis/round.ts";
import type { Side } from "../../bridge/records.ts";
import { isoFromUnix, isoOrNull, withoutZone } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { author } from "../../call/call.ts";
import { refuseStray } from "../../risk/distances.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { backtestCandles } from "./backtest-candles.ts";
import { moveValue, swapPerLotNight } from "./move-value.ts";

const positive = z.number().positive();

/**
 * Gives one run its outward form, with times as ISO text and hours to one decimal. An unknown swap
 * is shown as null: the replay was fed a rate of 0 in that case, and its estimate would otherwise
 * read as "no swap cost".
 */
function shown(run: GridReplayRun, swapKnown: boolean) {
  const { median, p95, longest } = run.hold_hours;
  return {
    capital_gone_at: isoOrNull(run.capital_gone_time),
    cycles: run.cycles,
    realized: run.realized,
    realized_per_year: run.realized_per_year,
    worst_floating: run.worst_floating,
    worst_floating_at: isoOrNull(run.worst_floating_time),
    max_open_positions: run.max_open,
    max_open_at: isoOrNull(run.max_open_time),
    lowest_equity: run.lowest_equity,
    lowest_equity_at: isoOrNull(run.lowest_equity_time),
    hold_hours: { median: roundOrNull(median, 1), p95: roundOrNull(p95, 1), longest: roundOrNull(longest, 1) },
    open_at_end: run.open_at_end,
    floating_at_end: run.floating_at_end,
    oldest_open_hours: roundOrNull(run.oldest_open_hours, 1),
    filled_at_a_gap: run.gap_fills,
    closed_at_a_gap: run.gap_closes,
    swap_estimate: swapKnown ? run.swap_estimate : null,
    position_nights: run.nights_held,
  };
}

function cautions(result: GridBacktestResult, side: Side, swapKnown: boolean): string[] {
  // The far end is where all orders are filled. A BUY grid fills on the way down, so that is below
  // the grid; a SELL grid fills on the way up, so it is above.
  const beyondFarEnd = side === "BUY" ? result.pct_time_below : result.pct_time_above;
  const { low_first, high_first, from, to } = result;
  // Keeps the times of those runs whose capital ran out: null and 1,700,000,000 give a list of
  // one, two nulls an empty list. Its length is therefore the number of ruined runs, 0 to 2.
  const gone = [low_first, high_first].flatMap(({ capital_gone_time: time }) => time ?? []);
  // A ruined run has no yearly figure, so the warning about a short period only makes sense while
  // at least one run still has one.
  const isPerYearTold = gone.length < 2;
  const days = Math.round((to - from) / 86_400);
  // An entry whose condition fails becomes false and is filtered out at the end. The loss of
  // capital stands first because the caller is told to pass it on first, and it names the earlier
  // time if both runs were ruined.
  return [
    gone.length > 0 &&
      `THE CAPITAL WAS GONE at ${withoutZone(isoFromUnix(Math.min(...gone)))}${gone.length < 2 ? " in one of the two runs" : ""}: this grid would have ended the account there, or earlier by stop-out. All figures of such a run go on as if money had been added, so it has no realized_per_year. Tell the user this first.`,
    isPerYearTold &&
      to - from < YEAR &&
      `The candles cover only ${days} days: realized_per_year multiplies these out to a year, and says little about one. Ask for more candles or a longer timeframe.`,
    "The order of high and low inside a candle is not known: low_first and high_first are the two extremes, and the real result lies between them.",
    "Times are the open of the candle in which it happened (broker server time).",
    "Not modelled: margin and stop-out, commission, a spread wider than the one used, slippage.",
    swapKnown
      ? "Swap is an estimate: the rate of today for every night held, assuming it is quoted in points; triple-swap days are not counted."
      : "This EA build does not report the swap: no swap estimate.",
    beyondFarEnd > 0 &&
      "Price closed beyond the grid's far end for part of the period: there every level was filled and the loss kept growing with nothing left to add.",
  ].filter((caution) => caution !== false);
}

export const gridBacktestTools = [
  defineTool({
    name: "run_grid_backtest",
    title: "Replay a price grid on this broker's candles",
    description:
      "Replays a grid on this broker's candles: one limit order of volume lots at every step between lower and upper (a BUY is filled when price falls onto a level, a SELL when it rises onto one), each closed take away in profit, after which its level waits again. No stop loss. Results are in the account currency: cycles, realised profit in total and per year, the worst floating loss and when, the most positions open at once, the lowest equity from capital and when that was gone, hold times (median, 95th percentile, longest), the share of time price closed outside the grid, what is still open at the end, and a swap estimate. Reads up to 50,000 candles (H1: about eight years). A candle does not tell whether its low or its high came first, so there are two runs, low_first and high_first: the truth lies between them. A candle that opens past a level (a gap) fills or closes at the open. Margin, commission and a widening spread are not modelled.",
    // It writes only with attach_to_strategy.
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "always",
    sparesAccount: ({ attach_to_strategy }) => attach_to_strategy === undefined,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      side: z.enum(["BUY", "SELL"]),
      upper: positive.describe("Highest level (price)"),
      lower: positive.describe("Lowest level (price)"),
      step: positive.describe("Distance between levels, in price"),
      volume: positive.describe("Lot of every level"),
      take: positive.optional().describe("Distance from a level to its close, in price (default: step)"),
      capital: positive
        .optional()
        .describe("Starting money in the account currency (default: the account balance). On a cent account, cents."),
      spread: z.number().min(0).optional().describe("Ask minus bid, in price (default: the spread now)"),
      candles: z.int().min(200).max(50_000).default(20_000),
      attach_to_strategy: z
        .int()
        .positive()
        .optional()
        .describe("Keep the full result as an attachment of this strategy"),
    },
    // take falls back to step here because a default in the schema cannot refer to another field.
    // capital and spread stay in given, as their defaults need the broker's answer.
    async run(
      { symbol: text, timeframe, side, upper, lower, step, volume, take = step, candles: count, ...given },
      rt,
    ) {
      // Looked up before the broker is asked for anything, so that a strategy id that is refused
      // does not cost a long read of candles.
      const strategy = given.attach_to_strategy && rt.context.needStrategy(given.attach_to_strategy);
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [info, { balance, currency }] = await Promise.all([broker.getSymbolInfo(symbol), broker.getAccount()]);
      // spread is passed as the caller gave it, possibly undefined; the default worked out below
      // comes from the broker's own figures.
      refuseStray(info, {}, { step, take, spread: given.spread });
      const moneyPerPrice = moveValue(info);
      const swap = swapPerLotNight(info, side);
      // The defaults replace only what was left out, so a spread of 0 stays 0. The broker gives
      // its spread in points: 18 points of 0.00001 make 0.00018 in price, and rounding to the
      // symbol's digits removes floating-point remains.
      const { capital = balance, spread = round(info.spread * info.point, info.digits) } = given;
      const grid = { side, upper, lower, step, volume, take };
      // The replay needs a number, so a missing swap counts as 0 here. swapKnown remembers the
      // difference for the answer.
      const spec = { ...grid, spread, capital, moneyPerPrice, swapPerLotNight: swap ?? 0 };
      // Refuses an impossible grid before fifty pages of candles are read for it.
      const levels = gridLevels(spec).length;

      const candles = await backtestCandles(broker, symbol, timeframe, count, "grid backtest");
      // This setImmediate returns a promise that resolves on a later turn of the event loop.
      // Awaiting it during a long replay gives other work of the process a chance to run.
      const result = await gridBacktest(candles, spec, setImmediate);
      const swapKnown = swap !== undefined;
      // profit_per_cycle is one take at one level, before swap: a take of 0.001, 100,000 of money
      // per 1.0 of price and lot, and 0.1 lot give 10. The history note appears only if fewer
      // candles came back than were asked for.
      const answer = {
        symbol,
        timeframe,
        ...grid,
        spread_used: spread,
        capital,
        currency,
        levels,
        profit_per_cycle: round(take * moneyPerPrice * volume),
        candles: result.candles,
        from: isoFromUnix(result.from),
        to: isoFromUnix(result.to),
        years: result.years,
        ...(result.candles < count && {
          note_history: `The broker gave ${result.candles} of the ${count} candles asked for: that is all its history of ${symbol} ${timeframe}.`,
        }),
        pct_time_above_grid: result.pct_time_above,
        pct_time_below_grid: result.pct_time_below,
        pct_time_outside_grid: round(result.pct_time_above + result.pct_time_below),
        low_first: shown(result.low_first, swapKnown),
        high_first: shown(result.high_first, swapKnown),
        caution: cautions(result, side, swapKnown),
      };
      // Without a strategy the call ends here, having stored nothing.
      if (!strategy) return answer;

      // The file name carries symbol, timeframe and the last candle's day, but not the grid.
      // Different grids replayed over the same candles therefore propose the same name, and only
      // the content tells them apart.
      const [first, last] = [dayKey(result.from), dayKey(result.to)];
      const file = {
        name: `grid-${symbol}-${timeframe}-${last}.json`,
        kind: "result",
        note: `run_grid_backtest, ${result.candles} candles ${first} to ${last}`,
        content: JSON.stringify(answer, null, 1),
      };
      // The name in the answer is the one that attach returns, not the one proposed above.
      const { id, name } = rt.context.attach(strategy.id, file, author());
      return { ...answer, attached: { strategy_id: strategy.id, attachment_id: id, name } };
    },
  }),
];
