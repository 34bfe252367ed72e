/*
 * Answers with one row of prices per symbol, in the order the symbols were picked. Names are first
 * resolved to the broker's symbols, then a single request asks for all quotes; only if that gives
 * nothing back is each symbol read by itself. Both ways produce the same kind of record, which
 * quoteRow turns into the row shown, so a symbol without a quote becomes an error row beside the
 * others.
 */
import { z } from "zod";
import { changePct } from "../../analysis/screener.ts";
import type { QuoteRow } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { inBulkLane } from "../../call/call.ts";
import { defineTool } from "../tool.ts";
import { CHANGE_NOTE, pickSymbols, SCAN_PARALLEL, selectionInput } from "./pick-symbols.ts";
import { previousDay } from "./read-candles.ts";
import { orErrorRow, pool } from "./rows.ts";

/** One symbol's quote, in two requests, from an expert that can't quote many symbols at once. */
function quoteOf(broker: Broker, symbol: string, withChange: boolean): Promise<QuoteRow> {
  return orErrorRow({ symbol }, async () => {
    // Both reads must succeed: if the daily candles fail, the symbol gets an error row even though
    // its prices were read. Without the change, the plain undefined passes through Promise.all and
    // costs no request.
    const [{ bid, ask, spread, digits }, yesterday] = await Promise.all([
      broker.getSymbolInfo(symbol),
      withChange ? previousDay(broker, symbol) : undefined,
    ]);
    return { symbol, bid, ask, spread, digits, prev_close: yesterday?.close };
  });
}

function quoteRow(symbol: string, quote: QuoteRow | undefined, withChange: boolean) {
  // Tests the type and not the truth of the bid, so a bid of 0 is still a quote. A missing record
  // and one without a bid end up here too.
  if (quote?.error || typeof quote?.bid !== "number") {
    return { symbol, error: quote?.error || "no answer for this symbol", ...(quote?.why && { why: quote.why }) };
  }
  // The defaults fill only fields that are undefined. A quote with a bid alone is shown with ask
  // equal to bid and a spread of 0.
  const { bid, ask = bid, spread = 0, digits = 5, prev_close = null } = quote;
  const change = withChange && { prev_close, change_pct: changePct(bid, prev_close) };
  return { symbol, bid, ask, spread_points: spread, digits, ...change };
}

export const quoteTools = [
  defineTool({
    name: "get_quotes",
    title: "Quotes of several symbols",
    description:
      "Bid, ask and spread of up to 30 symbols in one call, with the change since yesterday's close. Lighter than scan_symbols (no indicators): use it to watch prices. Give symbols or the name of a saved watchlist; with neither, Market Watch.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      ...selectionInput,
      with_change: z
        .boolean()
        .default(true)
        .describe("false leaves out prev_close and change_pct: one request per symbol instead of two"),
    },
    async run({ with_change, ...selection }, rt) {
      const { broker } = rt.account();
      const { names, source, left_out } = await pickSymbols(broker, rt.watchlists, selection);
      // Not in the slow lane: an order for the same symbol shares this look-up, and would wait there with it.
      const symbols = await pool(names, SCAN_PARALLEL, (name) => resolveSymbol(broker, name));
      // Only null or undefined leads to the second way; an empty list counts as an answer and
      // gives each symbol an error row.
      const quotes =
        (await inBulkLane(() => broker.getQuotesMany(symbols, with_change))) ??
        (await pool(symbols, SCAN_PARALLEL, (symbol) => quoteOf(broker, symbol, with_change)));
      // Looked up by symbol, so the order of the answer doesn't matter, and two names that resolve
      // to the same symbol both get its quote.
      const bySymbol = new Map(quotes.map((quote) => [quote.symbol, quote]));
      return {
        source,
        count: symbols.length,
        ...(left_out > 0 && { left_out }),
        ...(with_change && { change_pct_note: CHANGE_NOTE }),
        rows: symbols.map((symbol) => quoteRow(symbol, bySymbol.get(symbol), with_change)),
      };
    },
  }),
];
