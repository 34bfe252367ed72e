/*
 * Replays one of three entry rules over a symbol's past candles and answers the results with the
 * trades it took last. The input schema checks each number by itself; `run` then checks what a
 * schema of single fields can't, resolves the symbol's name, and only then fetches candles and
 * symbol data under it. The simulation itself is done by `backtest`; here its result is put into
 * words, with times as ISO text and prices rounded to the symbol's digits.
 */
import { z } from "zod";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { backtest } from "../../analysis/backtest.ts";
import { round } from "../../analysis/round.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { backtestCandles } from "./backtest-candles.ts";

/**
 * Compared with the number of trades, not of candles: 29 trades bring the warning, 30 the general
 * caution.
 */
const TRUSTED_FROM = 30;

/**
 * `name` picks the shape, and strict objects refuse a field of another rule, such as `lookback`
 * with ma_cross. `low` ends at 49 and `high` starts at 51, so those two can't cross; `fast` and
 * `slow` overlap and are compared in `run`.
 */
const rule = z.discriminatedUnion("name", [
  z.strictObject({
    name: z.literal("ma_cross"),
    fast: z.int().min(2).max(200).default(20),
    slow: z.int().min(3).max(400).default(50),
  }),
  z.strictObject({
    name: z.literal("rsi_reversal"),
    period: z.int().min(2).max(50).default(14),
    low: z.number().min(1).max(49).default(30),
    high: z.number().min(51).max(99).default(70),
  }),
  z.strictObject({ name: z.literal("breakout"), lookback: z.int().min(5).max(200).default(20) }),
]);

const multiple = z.number().min(0.2).max(10);

export const backtestTools = [
  defineTool({
    name: "run_backtest",
    title: "Backtest a simple rule on this broker's candles",
    description:
      "Tests one entry rule on this broker's candles: ma_cross (fast EMA crosses slow EMA), rsi_reversal (RSI comes back from below low / above high) or breakout (close beyond the highest high / lowest low of the last lookback bars). One position at a time, entry at the next bar's open, stop sl_atr × ATR(14) away, target rr times the stop, the current spread paid on entry; a bar that reaches both stop and target counts as the stop. Results are in R (multiples of the risk). Past results say nothing certain about the future, and candle data cannot see what happened inside a bar.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      candles: z.int().min(200).max(5000).default(2000),
      strategy: rule,
      sl_atr: multiple.default(1.5),
      rr: multiple.default(2),
      side: z.enum(["both", "long", "short"]).default("both"),
      list_trades: z.int().min(0).max(50).default(10).describe("How many of the latest trades to list"),
    },
    async run({ symbol: text, timeframe, candles: count, strategy, sl_atr, rr, side, list_trades }, rt) {
      // Equal periods are refused too: `fast` 50 with `slow` left at its default of 50 ends here,
      // before the broker is asked anything.
      if (strategy.name === "ma_cross" && strategy.fast >= strategy.slow) throw unfit("ma_cross needs fast below slow");
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const [candles, { spread, point, digits }] = await Promise.all([
        backtestCandles(broker, symbol, timeframe, count, "backtest"),
        broker.getSymbolInfo(symbol),
      ]);
      // One spread, the present one, goes for the whole history, however wide it was then.
      const options = { sl_atr, rr, spread_points: spread, point, side };
      // Taken out of the summary, as the spread below would otherwise put every trade into the
      // answer.
      const { list, left_out, ...summary } = backtest(candles, strategy, options);
      // `candles[0]` exists, since a history under 100 candles was refused above. The start of the
      // slice is counted from the front: of 25 trades with `list_trades` 10 it begins at 15, of 6
      // at 0, and with `list_trades` 0 it begins at the end, so none is listed.
      return {
        symbol,
        timeframe,
        strategy,
        sl_atr,
        rr,
        side,
        candles: candles.length,
        from: isoFromUnix(candles[0].time),
        to: isoFromUnix(candles[candles.length - 1].time),
        spread_points_used: spread,
        ...summary,
        ...(left_out > 0 && {
          note: `Signals not taken because they came on the candle on which the trade before ended: ${left_out}. Whoever takes them gets other results, maybe much worse ones.`,
        }),
        last_trades: list.slice(Math.max(0, list.length - list_trades)).map((trade) => ({
          ...trade,
          entry_time: isoFromUnix(trade.entry_time),
          exit_time: isoFromUnix(trade.exit_time),
          entry: round(trade.entry, digits),
          exit: round(trade.exit, digits),
        })),
        caution:
          summary.trades < TRUSTED_FROM
            ? `Fewer than ${TRUSTED_FROM} trades: too few to trust the numbers.`
            : "Results are from past candles only; a bar reaching both stop and target was counted as the stop.",
      };
    },
  }),
];
