/*
 * Judges whether a symbol trends on several timeframes, and ranks price zones where it could be
 * entered. Both tools follow the same path: resolve the symbol, load candles and symbol data, hand
 * them to the analysis, then add news warnings. The news check needs the symbol's data and the
 * server's time from the account, so it comes after those reads. No failed read is caught here, so
 * a single one ends the call.
 */
import { z } from "zod";
import type { EntryZoneInputs } from "../../analysis/candidate-levels.ts";
import { combineRegimes } from "../../analysis/combined-regime.ts";
import { findEntryZones } from "../../analysis/entry-zones.ts";
import { EMA200_BARS } from "../../analysis/indicators.ts";
import { analyzeTimeframe } from "../../analysis/regime.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { newsWarnings } from "../../risk/news.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframesInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { withAtrNote } from "./atr-note.ts";

/** H4 and H1 reach back far enough for an EMA 200; M15 does without one. */
async function loadInputs(broker: Broker, symbol: string): Promise<EntryZoneInputs & { info: SymbolInfo }> {
  // The five reads don't depend on each other and run together. If one fails, no inputs are
  // returned, so the zones are never ranked from part of the timeframes.
  const [info, h4, h1, m15, d1] = await Promise.all([
    broker.getSymbolInfo(symbol),
    broker.getCandles(symbol, "H4", EMA200_BARS),
    broker.getCandles(symbol, "H1", EMA200_BARS),
    broker.getCandles(symbol, "M15", 200),
    broker.getCandles(symbol, "D1", 5),
  ]);
  return { info, h4, h1, m15, d1 };
}

/** Whether a symbol trends, and where one could enter it. */
export const regimeTools = [
  defineTool({
    name: "get_market_regime",
    title: "Market regime (trend / ranging)",
    description:
      "Classifies each timeframe of a symbol as trending, ranging or transitional from ADX, EMA 20/50/200 alignment and slope, and Bollinger width, and combines them into a bias from the highest timeframe with a one-sentence reading. Use this before suggesting any entry.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    forAi: withAtrNote,
    input: {
      symbol: symbolText.describe("Symbol, e.g. XAUUSD"),
      timeframes: timeframesInput
        .default(["H4", "H1", "M15"])
        .describe("Timeframes to analyse; the highest one sets the bias"),
    },
    async run({ symbol: text, timeframes }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // Timeframes are loaded at once but keep the order asked for, as Promise.all returns results
      // by position. The candles are passed on whole, the newest included.
      const regimes = await Promise.all(
        timeframes.map(async (timeframe) =>
          analyzeTimeframe(timeframe, await broker.getCandles(symbol, timeframe, EMA200_BARS)),
        ),
      );
      const [info, account] = await Promise.all([broker.getSymbolInfo(symbol), broker.getAccount()]);
      // Takes the server's time from the account and not this machine's clock, so the account has
      // to be read before it.
      const news = await newsWarnings(broker, info, account.server_time);
      // The timeframes and the news are written after the spread, so they win over any key of the
      // same name in the combined regime. Each regime keeps its fields, and only its time is
      // turned from Unix time into ISO text.
      return {
        symbol,
        ...combineRegimes(regimes),
        news_warnings: news.warnings,
        timeframes: regimes.map((regime) => ({ ...regime, last_closed_time: isoFromUnix(regime.last_closed_time) })),
      };
    },
  }),

  defineTool({
    name: "find_entry_zones",
    title: "Entry zones",
    description:
      "Ranks support (BUY) or resistance (SELL) zones near the price, from H4/H1/M15 swing points, daily pivots, EMA pullback levels, round numbers and the recent range. Each zone has a suggested limit price, an ATR-based SL, a TP at an opposing zone and its R:R; the regime context and warnings come with them. These are candidates to discuss, not signals.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    forAi: withAtrNote,
    input: {
      symbol: symbolText,
      side: z.enum(["BUY", "SELL"]).default("BUY"),
      max_zones: z.int().min(1).max(10).default(5),
    },
    async run({ symbol: text, side, max_zones }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      const inputs = await loadInputs(broker, symbol);
      // Works on the loaded candles alone and makes no request of its own through the broker,
      // which isn't passed to it.
      const report = findEntryZones(symbol, side, inputs, max_zones);
      const news = await newsWarnings(broker, inputs.info, (await broker.getAccount()).server_time);
      // The warnings must come after the spread, or the report's own list would replace the joined
      // one. News stands first, then what the analysis found.
      return { ...report, warnings: [...news.warnings, ...report.warnings] };
    },
  }),
];
