/*
 * Builds a summary of indicator votes for each timeframe asked for, and beside it the pivot levels
 * of the last finished day. The symbol is resolved and its digits read first, because the rounding
 * of both parts depends on them; then the timeframes and the pivots are loaded side by side. Too
 * little history is returned as an error inside its own part, whereas a request that fails rejects
 * the whole call.
 */
import { z } from "zod";
import type { Timeframe } from "../../../shared/timeframes.ts";
import { MIN_BARS } from "../../analysis/closed.ts";
import { EMA200_BARS } from "../../analysis/indicators.ts";
import { PIVOT_FORMULAS, pivots } from "../../analysis/pivots.ts";
import { countsOf, RATING, summarize } from "../../analysis/rating.ts";
import { round, roundOrNull } from "../../analysis/round.ts";
import type { Broker } from "../../broker/broker.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframesInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { previousDay } from "./read-candles.ts";

/**
 * One timeframe's votes: the candles go through summarize, whose leans become words through RATING
 * and whose readings are rounded for display.
 */
async function ratingOf(broker: Broker, symbol: string, timeframe: Timeframe, digits: number) {
  // The newest candle is still forming and its values would change from call to call, so it is cut
  // off. That leaves one closed candle fewer than was requested.
  const closed = (await broker.getCandles(symbol, timeframe, EMA200_BARS)).slice(0, -1);
  const rating = summarize(closed);
  if (!rating) return { timeframe, error: `not enough history: ${closed.length} closed candles, ${MIN_BARS} needed` };
  const { all, osc, ma } = rating;
  // Past this point there is at least one closed candle as long as summarize gives no rating for
  // an empty list; the time of the last one is read without a check.
  return {
    timeframe,
    bars_used: rating.bars,
    last_closed_time: isoFromUnix(closed[closed.length - 1].time),
    rating: RATING[all.lean],
    oscillators_rating: RATING[osc.lean],
    moving_averages_rating: RATING[ma.lean],
    counts: { all: countsOf(all), oscillators: countsOf(osc), moving_averages: countsOf(ma) },
    oscillators: rating.oscillators.map(({ name, value, vote }) => ({
      name,
      value: roundOrNull(value, Math.max(4, digits)),
      vote,
    })),
    moving_averages: rating.averages.map(({ period, ema, emaVote, sma, smaVote }) => ({
      period,
      ema: roundOrNull(ema, digits),
      ema_vote: emaVote,
      sma: roundOrNull(sma, digits),
      sma_vote: smaVote,
    })),
  };
}

/**
 * Levels of one formula from the previous day's candle. A missing day gives an object with an
 * error, which the caller shows in place of the levels.
 */
async function dayPivots(broker: Broker, symbol: string, formula: (typeof PIVOT_FORMULAS)[number], digits: number) {
  const day = await previousDay(broker, symbol);
  if (!day) return { formula, error: "no finished day in the history yet" };
  const levels = pivots(day, formula).map(({ name, price }) => ({ name, price: round(price, digits) }));
  // The camarilla note is added because its P differs from the one drawn on the chart: a day with
  // high 110, low 100 and close 108 has P at 108 here and at 106 there.
  return {
    formula,
    from_day: isoFromUnix(day.time),
    levels,
    ...(formula === "camarilla" && { note: "P is the day's close; the chart's study pivots draws (H + L + C) / 3." }),
  };
}

export const ratingTools = [
  defineTool({
    name: "get_technicals_rating",
    title: "Technical rating (strong sell to strong buy)",
    description:
      "A count of what common indicators say on closed candles, per timeframe: 11 oscillators (RSI, Stochastic, CCI, ADX, AO, Momentum, MACD, Stochastic RSI, Williams %R, Bull Bear Power, Ultimate Oscillator) and EMA and SMA 10 to 200, each voting buy, sell or neutral, summed into strong_sell, sell, neutral, buy or strong_buy; and the pivot levels of the previous day. It is the same summary the app shows in its Analysis tab. A count of indicator readings, not advice: read it together with get_market_regime.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      symbol: symbolText,
      timeframes: timeframesInput.default(["H1"]),
      pivots: z
        .enum([...PIVOT_FORMULAS, "none"])
        .default("classic")
        .describe("none leaves the levels out"),
    },
    async run({ symbol: text, timeframes, pivots: formula }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const { bid, ask, digits } = await broker.getSymbolInfo(symbol);
      // For "none" the second entry is simply false, so no daily candles are requested, and the
      // spread in the answer below then adds no pivots key.
      const [ratings, levels] = await Promise.all([
        Promise.all(timeframes.map((timeframe) => ratingOf(broker, symbol, timeframe, digits))),
        formula !== "none" && dayPivots(broker, symbol, formula, digits),
      ]);
      return {
        symbol,
        bid,
        ask,
        timeframes: ratings,
        ...(levels && { pivots: levels }),
        note: "Counts of indicator readings on closed candles. Not advice and not a forecast.",
      };
    },
  }),
];
