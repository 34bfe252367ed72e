/*
 * Offers three reads of price data: a built-in indicator's values, bars shorter than a minute, and
 * ordinary candles. Each run takes the account's broker, resolves the symbol text against that
 * broker, and only then requests the data under the resolved name. Times leave as ISO text. The
 * two reads that depend on a newer expert pass their request through orNewerEa, which turns
 * certain refusals into a reason the user can act on.
 */
import { z } from "zod";
import { because, Refusal, reasonsOf, unfit } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { isoFromUnix, withIsoTimes } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { asTables } from "../tables.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";

/**
 * The literal types kept by "as const" let z.enum accept exactly these names. A name outside the
 * list is turned down by the input schema, before any request goes to the terminal.
 */
const INDICATORS = [
  "sma",
  "ema",
  "bb",
  "sar",
  "rsi",
  "macd",
  "stoch",
  "atr",
  "wma",
  "dema",
  "tema",
  "env",
  "mom",
  "stddev",
  "ao",
  "ac",
  "osma",
  "dem",
  "force",
  "bulls",
  "bears",
  "rvi",
  "cci",
  "wpr",
  "obv",
  "mfi",
  "adxw",
  "ichimoku",
  "alligator",
] as const;

/** What an older expert says when it can't do this yet, and what its user is told instead. */
async function orNewerEa<T>(work: Promise<T>, told: Partial<Record<string, Reason>>): Promise<T> {
  // The await must stay inside the try: returning the bare promise would let its rejection pass
  // this catch, and the caller would get the expert's own wording.
  try {
    return await work;
  } catch (error) {
    // Only the code of the first reason is looked up. A code found in told is replaced by a new
    // refusal with that single reason; for any other code the original error is thrown on
    // unchanged.
    const reason = told[reasonsOf(error)[0].code];
    throw reason ? new Refusal([reason]) : error;
  }
}

export const candleReads = [
  defineTool({
    name: "get_mt5_indicator",
    title: "MetaTrader's own indicator values",
    description:
      "Values of a MetaTrader built-in indicator as the terminal itself computes them (read only), oldest first, to compare with this app's own formulas. name: sma, ema, bb, sar, rsi, macd, stoch, atr (EA 1.15); since EA 1.26 also wma, dema, tema, env, mom, stddev, ao, ac, osma, dem, force, bulls, bears, rvi, cci, wpr, obv, mfi, adxw, ichimoku, alligator. params are its inputs in MetaTrader's order (period; period and deviation; step and maximum; fast, slow, signal; %K, %D, slowing; tenkan, kijun, senkou). Price = close, volumes are tick volumes.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      name: z.enum(INDICATORS),
      params: z.array(z.number()).max(3).default([]),
      count: z.int().min(1).max(500).default(200),
    },
    async run({ symbol: text, timeframe, name, params, count }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // Two codes are mapped because an expert may not know the command at all, or may know it but
      // not this indicator.
      const { time, buffers } = await orNewerEa(broker.getMt5Indicator(symbol, timeframe, name, params, count), {
        command_unknown: because("indicators_need_ea"),
        indicator_unknown: because("indicator_needs_ea"),
      });
      return { symbol, timeframe, name, time: time.map(isoFromUnix), buffers };
    },
  }),

  defineTool({
    name: "get_tick_bars",
    title: "Seconds and tick bars",
    description:
      "Bars shorter than a minute, built by the EA from the broker's tick history (bid): unit S = bars of `size` seconds, unit T = bars of `size` ticks. Oldest first, the last bar is still forming. Read only. Reaches back only as far as the tick history read (about 100 000 ticks). Needs EA 1.15.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    forAi: asTables("candles"),
    input: {
      symbol: symbolText,
      unit: z.enum(["S", "T"]).describe("S = seconds, T = ticks"),
      size: z.int().min(1).max(10_000).describe("Seconds per bar (1-59) or ticks per bar (1-10000)"),
      count: z.int().min(1).max(1000).default(300),
    },
    async run({ symbol: text, unit, size, count }, rt) {
      // The schema allows size up to 10000 for both units, so the tighter limit for seconds is
      // kept here, before an account is looked up. Size 60 with unit S is refused, while size 60
      // with unit T goes on and is reported as timeframe T60.
      if (unit === "S" && size > 59) {
        throw unfit("Seconds bars go up to 59 seconds; use M1 and longer from get_candles.");
      }
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const bars = await orNewerEa(broker.getTickBars(symbol, unit, size, count), {
        timeframe_unknown: because("tick_bars_need_ea"),
      });
      // The count returned is the number of bars received, which can differ from the count asked
      // for.
      return { symbol, timeframe: `${unit}${size}`, count: bars.length, candles: withIsoTimes(bars) };
    },
  }),

  defineTool({
    name: "get_candles",
    title: "Candles (OHLCV)",
    description:
      "Recent candles for a symbol and timeframe, oldest first (last bar is still forming). Prefer get_market_regime / find_entry_zones for analysis; use this for ad-hoc checks.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    forAi: asTables("candles"),
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      count: z.int().min(1).max(1000).default(200),
      start: z
        .int()
        .min(0)
        .max(200_000)
        .optional()
        .describe(
          "Older history: how many candles back from the forming one the newest returned candle is (default 0 = the latest). Needs EA 1.13; an older EA ignores it and returns the latest candles.",
        ),
    },
    async run({ symbol: text, timeframe, count, start }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // When start is not given it is passed on as undefined, so the default is left to the broker
      // call.
      const bars = await broker.getCandles(symbol, timeframe, count, start);
      return { symbol, timeframe, count: bars.length, candles: withIsoTimes(bars) };
    },
  }),
];
