/*
 * Measures how closely a handful of symbols move together, for a single tool that only reads. Each
 * symbol text is resolved to a broker name, its candles are fetched and reduced to the closed
 * ones, and the collected histories go to correlationPairs, which yields the answer's pairs.
 */
import { z } from "zod";
import { closedCandles } from "../../analysis/closed.ts";
import { correlationPairs } from "../../analysis/correlation-pairs.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { readCandles } from "./read-candles.ts";

export const correlationTools = [
  defineTool({
    name: "get_correlation",
    title: "Correlation between symbols",
    description:
      "Pearson correlation of bar-to-bar returns between 2 and 8 symbols over the same bars: +1 = they move together, -1 = opposite, near 0 = unrelated. Use it to see whether positions on several symbols are really one bet.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      symbols: z.array(symbolText).min(2).max(8),
      timeframe: timeframeInput,
      bars: z.int().min(30).max(1000).default(200),
    },
    async run({ symbols, timeframe, bars }, rt) {
      const { broker } = rt.account();
      // The symbols are read in parallel and keep the order in which they were asked. One that
      // cannot be resolved or read rejects the whole call, so no answer leaves a symbol out.
      const histories = await Promise.all(
        symbols.map(async (text) => {
          const symbol = await resolveSymbol(broker, text);
          return { symbol, candles: closedCandles(await readCandles(broker, symbol, timeframe, bars)) };
        }),
      );
      return { timeframe, bars, pairs: correlationPairs(histories) };
    },
  }),
];
