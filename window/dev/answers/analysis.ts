/*
 * Answers the three analysis tools on the development pages by feeding invented candles to the
 * core's own functions. `candlesOf` turns the candles' times from text into seconds for regimes
 * and entry zones; the indicators use the candles as they come.
 */
import { closedCandles } from "../../../core/analysis/closed.ts";
import { combineRegimes } from "../../../core/analysis/combined-regime.ts";
import { findEntryZones } from "../../../core/analysis/entry-zones.ts";
import { readAverages, readRsi, readStochastic } from "../../../core/analysis/indicator-readings.ts";
import { analyzeTimeframe } from "../../../core/analysis/regime.ts";
import { timeOfSeconds } from "../../base/chart/candle-time.ts";
import type { ToolAnswers } from "../fake-api.ts";
import { bars, symbolInfo } from "./candles.ts";

// The real arithmetic, on the made-up candles.

const candlesOf = (symbol: string, timeframe: string) =>
  bars(symbol, timeframe, 600).candles.map((candle) => ({ ...candle, time: Date.parse(candle.time) / 1000 }));

export const tools: ToolAnswers = {
  get_market_regime: ({ symbol }) => {
    // The regimes are combined while their times are still in seconds; only the copies for the
    // answer get the time as text.
    const regimes = (["H4", "H1", "M15"] as const).map((tf) => analyzeTimeframe(tf, candlesOf(symbol, tf)));
    const timeframes = regimes.map((one) => ({ ...one, last_closed_time: timeOfSeconds(one.last_closed_time) }));
    return { symbol, ...combineRegimes(regimes), news_warnings: [], timeframes };
  },
  find_entry_zones: ({ symbol, side = "BUY", max_zones }) => {
    // The names on the left follow the order of the list, where D1 stands last.
    const [h4, h1, m15, d1] = ["H4", "H1", "M15", "D1"].map((tf) => candlesOf(symbol, tf));
    return findEntryZones(symbol, side, { info: symbolInfo(symbol), h4, h1, m15, d1 }, max_zones);
  },
  get_indicators: ({ symbol, timeframe = "H1" }) => {
    const closed = closedCandles(bars(symbol, timeframe).candles);
    const closes = closed.map(({ close }) => close);
    const { bid, digits } = symbolInfo(symbol);
    // Needs at least one closed candle, or the destructuring throws. `close` belongs to that
    // candle, while `price_now` is the current bid, so the two can differ.
    const { time, close } = closed[closed.length - 1];
    return {
      ...{ symbol, timeframe, last_closed_bar: time, close, price_now: bid },
      moving_averages: readAverages(closes, "sma", [5, 10, 20], digits),
      rsi: readRsi(closes, 14),
      stochastic: readStochastic(closed, [14, 3, 3]),
    };
  },
};
