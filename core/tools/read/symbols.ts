/*
 * Looks up what the broker says about one symbol, or lists the symbols an account offers. The
 * first tool resolves the given text to the broker's own name before asking. The second sends the
 * filter to the broker as it was typed, then derives the count and the suffix guess from the full
 * answer before cutting the list to the limit.
 */
import { z } from "zod";
import { guessSuffix, resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";

export const symbolReads = [
  defineTool({
    name: "get_symbol_info",
    title: "Symbol info",
    description: "Current bid/ask, spread, digits, lot limits, contract size and tick value for a symbol.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: { symbol: symbolText.describe("Symbol, e.g. XAUUSD or EURUSD") },
    async run({ symbol }, rt) {
      const { broker } = rt.account();
      return broker.getSymbolInfo(await resolveSymbol(broker, symbol));
    },
  }),

  defineTool({
    name: "list_symbols",
    title: "List symbols",
    description:
      "Symbols available on this account (Market Watch by default, or all broker symbols) with digits, min lot, spread and folder path. Also guesses the account's symbol suffix (e.g. 'c' on cent accounts: XAUUSDc). Use it to find the exact symbol name before other calls.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    essential: true,
    input: {
      market_watch_only: z.boolean().default(true).describe("false = every symbol the broker offers (can be hundreds)"),
      filter: symbolText.optional().describe("Case-insensitive substring, e.g. XAU or USD"),
      limit: z
        .int()
        .min(1)
        .max(5000)
        .default(300)
        .describe("Most symbols to return; count is always the full number. Narrow with filter instead of raising it."),
    },
    async run({ market_watch_only, filter, limit }, rt) {
      const symbols = await rt.account().broker.listSymbols(market_watch_only, filter);
      const count = symbols.length;
      const note = `Only the first ${limit} of ${count} symbols are listed. Use filter to narrow, or a higher limit.`;
      // The guess and the count use all matches, not just the listed ones. With a limit of 300,
      // 300 matches give no note, while 301 list the first 300 with truncated set. A suffix that
      // can't be guessed is given as null.
      return {
        count,
        suffix_guess: guessSuffix(symbols.map(({ symbol }) => symbol)) ?? null,
        symbols: symbols.slice(0, limit),
        ...(count > limit && { truncated: true, note }),
      };
    },
  }),
];
