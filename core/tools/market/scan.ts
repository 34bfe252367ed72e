/*
 * Reads many symbols on one timeframe and lays them side by side, either all of them or only those
 * that meet every filter. Both tools pick the symbols, then let scanRows load and compute a row
 * for each, a few at a time. A symbol whose data can't be read becomes a row with an error key,
 * and that key is what the tools use to count such rows and keep them away from the filters.
 */
import { z } from "zod";
import type { Timeframe } from "../../../shared/timeframes.ts";
import { EMA200_BARS } from "../../analysis/indicators.ts";
import {
  checkFilter,
  MAX_SCREEN_FILTERS,
  NUMBER_FIELDS,
  passes,
  SCREEN_FIELDS,
  SCREEN_OPS,
  type ScanRow,
  scanRow,
  sortedBy,
  WORD_FIELDS,
} from "../../analysis/screener.ts";
import type { Broker } from "../../broker/broker.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { steadyNow } from "../../steady-clock.ts";
import { IN_WORDS } from "../listing.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { withAtrNote } from "./atr-note.ts";
import { CHANGE_NOTE, pickSymbols, SCAN_MAX, SCAN_PARALLEL, selectionInput } from "./pick-symbols.ts";
import { previousDay } from "./read-candles.ts";
import { orErrorRow, pool } from "./rows.ts";

const NOT_ADVICE = "Regime and rating are counts on closed candles. Not advice and not a forecast.";

/**
 * Shared by both tools, so the screener accepts the same selection of symbols and the same
 * timeframe as the scan.
 */
const scanInput = {
  ...selectionInput,
  timeframe: timeframeInput.describe("Timeframe for ATR, RSI, ADX, EMAs, regime and rating"),
};

/**
 * Becomes part of the screener's description, so the words a caller may filter by are taken from
 * the same table as the fields.
 */
const WORDS = Object.entries(WORD_FIELDS).map(([field, words]) => `${field} (${words.join(", ")})`);

/** A row for each name, in their order. */
function scanRows(broker: Broker, names: readonly string[], timeframe: Timeframe) {
  // The name is resolved before orErrorRow starts, because an error row has to carry the resolved
  // symbol. A rejection while resolving is therefore not turned into a row and ends the whole
  // scan.
  return pool(names, SCAN_PARALLEL, async (name) => {
    const symbol = await resolveSymbol(broker, name);
    return orErrorRow({ symbol }, async () => {
      // Three requests per symbol at once, so with four symbols in work up to twelve can be open
      // together. If one of them fails, the whole row becomes an error.
      const [candles, yesterday, info] = await Promise.all([
        broker.getCandles(symbol, timeframe, EMA200_BARS),
        previousDay(broker, symbol),
        broker.getSymbolInfo(symbol),
      ]);
      // Without a finished day in the history the close is undefined, and the row is still built.
      return scanRow(info, timeframe, candles, yesterday?.close);
    });
  });
}

/** Many symbols side by side. */
export const scanTools = [
  defineTool({
    name: "scan_symbols",
    title: "Scan several symbols at once",
    description:
      "One row per symbol for a quick comparison: bid, ask, spread, change since yesterday's close, ATR, RSI, ADX, price against EMA 20/50/200, market regime with direction and strength, and technical rating, all on one timeframe from this account's own broker data. Give up to 30 symbols, or the name of a saved watchlist, or neither to scan the Market Watch list. A symbol that cannot be read gets an error in its own row, the others still answer. Use it to pick what deserves a closer look, then get_market_regime and find_entry_zones on that symbol. To keep only the rows that meet conditions, use run_screener. Read only.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    forAi: withAtrNote,
    input: scanInput,
    async run({ timeframe, ...selection }, rt) {
      // Taken before the symbols are picked, so the elapsed time includes listing the Market Watch
      // and resolving names.
      const start = steadyNow();
      const { broker } = rt.account();
      const { names, source, left_out } = await pickSymbols(broker, rt.watchlists, selection);
      const rows = await scanRows(broker, names, timeframe);
      // The failed rows are counted in scanned too: 30 symbols with 2 errors give scanned 30 and
      // failed 2, and rows holds all 30.
      return {
        timeframe,
        source,
        scanned: rows.length,
        failed: rows.filter((row) => "error" in row).length,
        ...(left_out > 0 && {
          left_out,
          left_out_note: `Market Watch has more than ${SCAN_MAX} symbols: only the first ${SCAN_MAX} were scanned. Name the symbols, or save a watchlist, to scan others.`,
        }),
        elapsed_ms: Math.round(steadyNow() - start),
        change_pct_note: CHANGE_NOTE,
        rows,
        note: NOT_ADVICE,
      };
    },
  }),

  defineTool({
    name: "run_screener",
    title: "Screen symbols by conditions",
    description: `Scans like scan_symbols and returns only the symbols that meet every filter. Example, RSI below 30 and price above EMA 200: [{"field":"rsi","op":"lt","value":30},{"field":"price_vs_ema200","op":"eq","value":"above"}]. Number fields (ops ${SCREEN_OPS.join(", ")}): ${NUMBER_FIELDS.join(", ")} (0 = strong_sell to 4 = strong_buy). Word fields (ops eq, ne): ${WORDS.join(", ")}. All filters use the one timeframe given. Symbols come from the list given, a saved watchlist, or Market Watch (first 30). From this account's own broker data. Read only; a match is a count of readings, not a signal.`,
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    forAi: withAtrNote,
    input: {
      filters: z
        .array(
          z.strictObject({
            field: z.enum(SCREEN_FIELDS),
            op: z.enum(SCREEN_OPS),
            value: z.union([z.number(), z.string()]),
          }),
        )
        .min(1)
        .max(MAX_SCREEN_FILTERS)
        .describe("All must hold (AND)")
        .meta(IN_WORDS),
      ...scanInput,
      sort_by: z.enum(NUMBER_FIELDS).optional().describe("Sort the matches by this number field"),
      order: z.enum(["asc", "desc"]).default("desc"),
    },
    async run({ filters, timeframe, sort_by, order, ...selection }, rt) {
      // Its result isn't used, so a bad filter can stop the call only by throwing. It runs before
      // the first request, which spares a scan of up to 30 symbols.
      for (const filter of filters) checkFilter(filter);
      const start = steadyNow();
      const { broker } = rt.account();
      const { names, source, left_out } = await pickSymbols(broker, rt.watchlists, selection);
      const rows = await scanRows(broker, names, timeframe);
      // The error test has to come first: an error row has none of the fields a filter reads. It
      // also lets the type narrow to ScanRow, which passes and sortedBy work on.
      const matches = rows.filter(
        (row): row is ScanRow => !("error" in row) && filters.every((filter) => passes(row, filter)),
      );
      // Rows that were read but didn't match appear only in the numbers: with 30 scanned, 5
      // matched and 2 in not_read, 23 failed a filter. Without sort_by the matches stay in the
      // order of the names and order has no effect.
      return {
        timeframe,
        source,
        filters,
        scanned: rows.length,
        matched: matches.length,
        ...(left_out > 0 && {
          left_out,
          left_out_note: `Only the first ${SCAN_MAX} Market Watch symbols were screened.`,
        }),
        not_read: rows.filter((row) => "error" in row),
        elapsed_ms: Math.round(steadyNow() - start),
        matches: sort_by ? sortedBy(matches, sort_by, order) : matches,
        note: NOT_ADVICE,
      };
    },
  }),
];
