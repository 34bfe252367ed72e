/*
 * Builds two chart pages from an account's closed trades, one over time and one by grouping. Each
 * run loads its figures, puts the page's data together, saves the page through saveReport and
 * returns the key numbers beside what that gives back. Warnings are turned into two forms, one for
 * the page and one for the AI. Heavy work goes through inTurns as generators, so it can be done in
 * steps.
 */
import { z } from "zod";
import { toAi } from "../../../shared/refusals/refusals.ts";
import { breakdownTrades } from "../../analysis/performance/breakdown.ts";
import { dayKey, PERIODS } from "../../analysis/performance/days.ts";
import { inTurns } from "../../in-turns.ts";
import { bestTimes } from "../../report/best-times.ts";
import { BREAKDOWN_TABS, renderBreakdownHtml } from "../../report/breakdown-page.ts";
import { renderPerformanceHtml } from "../../report/performance-page.ts";
import type { BreakdownReportData } from "../../report/records.ts";
import { pageWarning } from "../../report/warnings.ts";
import { countedSince, loadPerformance, loadTrades, openNow } from "../account/load-performance.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { EXPORTS, ofAccount, PAGE, saveReport } from "./report-tool.ts";

/**
 * Both tools share this schema. Inside their run methods the name days means the parsed number,
 * which hides this constant.
 */
const days = z.int().min(0).max(36_500).default(0).describe("0 = whole history");

/**
 * The bare yield before each grouping is a point where the caller can let other work run. The sets
 * come out as the generator's return value, not as yielded values, so a plain for...of loop would
 * lose them.
 */
function* allGroupings({ trades, serverOffset }: Awaited<ReturnType<typeof loadTrades>>) {
  const sets: BreakdownReportData["sets"] = { symbol: [], side: [], session: [], weekday: [], hour: [], magic: [] };
  for (const by of BREAKDOWN_TABS) {
    yield;
    sets[by] = breakdownTrades(trades, by, serverOffset);
  }
  return sets;
}

/** Pages about how an account has traded. */
export const performanceReportTools = [
  defineTool({
    name: "render_performance_report",
    title: "Performance report as a chart page",
    description:
      "Write a self-contained HTML report (works offline, light and dark theme) with a cumulative-profit line chart, a profit-per-period bar chart, the overall figures and a table, and return the file path. Use this when the user asks for a chart / graph of their trading history.",
    ...EXPORTS,
    input: {
      period: z.enum(PERIODS).default("monthly"),
      days,
      last: z.int().min(1).optional().describe("Chart only the most recent N periods"),
    },
    async run({ period, days, last }, rt) {
      const { broker } = rt.account();
      // The figures and the open positions don't depend on each other, so they are fetched
      // together; if either fails, the report fails.
      const [{ perf, account, warnings, paidSince }, positions] = await Promise.all([
        loadPerformance(broker, period, days),
        broker.getPositions(),
      ]);
      const { buckets, ...overall } = perf;
      // Cuts only the rows that are drawn. With 12 monthly buckets and last 3, the page shows the
      // latest 3, while overall still covers all 12. A last larger than the number of buckets
      // keeps them all.
      const rows = last ? buckets.slice(-last) : buckets;
      const { profit: floating, equity, balance, currency } = account;
      const data = {
        ...(await ofAccount(rt, account)),
        period,
        generated_at: new Date().toISOString(),
        overall,
        rows,
        paid_since: paidSince,
        warnings: warnings.map(pageWarning),
        open: { floating, equity, balance, positions: positions.length },
      };
      const render = (shown: typeof data) => inTurns(renderPerformanceHtml(shown));
      return {
        ...(await saveReport(rt, { name: `performance-${period}`, data, render })),
        periods: rows.length,
        ...countedSince(account, days),
        net_profit: overall.net_profit,
        time_weighted_return_pct: overall.time_weighted_return_pct,
        currency,
        ...openNow(account),
        warnings: warnings.map(toAi),
      };
    },
  }),

  defineTool({
    name: "render_breakdown_report",
    title: "Performance breakdown as a chart page",
    description: `Closed trades grouped by symbol, side, session, weekday, hour and magic number on one page with a tab per grouping: net profit bars and a table with trades, win rate, average profit, profit factor and holding time.${PAGE}`,
    ...EXPORTS,
    input: {
      by: z.enum(BREAKDOWN_TABS).default("symbol").describe("Which grouping is shown first"),
      days,
      symbol: symbolText.optional().describe("Only this symbol"),
    },
    async run({ by, days, symbol: text }, rt) {
      const loaded = await loadTrades(rt, days, text);
      const { trades, account, symbol, serverOffset, warnings } = loaded;
      // Every tab is computed whatever by says, because the page can switch between them. The
      // choice only sets which tab opens first and which groups are returned.
      const sets = await inTurns(allGroupings(loaded));
      // Reads the two ends of the list, so it relies on the trades being in order of closing. No
      // trades give null for both, and a single trade gives the same day twice.
      const [first_trade, last_trade] = [trades.at(0), trades.at(-1)].map((trade) =>
        trade ? dayKey(trade.close_time) : null,
      );
      const data = {
        ...(await ofAccount(rt, account)),
        server_utc_offset_hours: serverOffset,
        by,
        symbol,
        days,
        first_trade,
        last_trade,
        sets,
        warnings: warnings.map(pageWarning),
      };
      // The name uses the symbol that loadTrades gives back, not the text that was typed.
      const name = symbol ? `breakdown-${symbol}` : "breakdown";
      return {
        ...(await saveReport(rt, { name, data, render: renderBreakdownHtml })),
        currency: account.currency,
        ...countedSince(account, days),
        closed_trades: trades.length,
        best_times: bestTimes(sets, serverOffset),
        shown_first: by,
        groups: sets[by],
        warnings: warnings.map(toAi),
      };
    },
  }),
];
