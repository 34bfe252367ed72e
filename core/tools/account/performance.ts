import { z } from "zod";
import { remarks } from "../../../shared/refusals/refusals.ts";
import {
  type BreakdownGroup,
  breakdownTrades,
  GROUPINGS,
  type Grouping,
  indonesianHours,
} from "../../analysis/performance/breakdown.ts";
import { PERIODS } from "../../analysis/performance/days.ts";
import { refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { countedSince, days, loadPerformance, loadTrades, openNow } from "./load-performance.ts";

type ZonedGroup = BreakdownGroup & Partial<ReturnType<typeof indonesianHours>>;

/** How an account has traded. */
export const performanceTools = [
  defineTool({
    name: "get_performance",
    title: "Trading performance (profit % per day / week / month)",
    description:
      "Performance of the account from its first deal until now: deposits, withdrawals, net profit, overall return in percent (time-weighted, plus profit / average capital and profit / deposits), win rate, profit factor, max drawdown, and one row per day, week or month with profit, return %, end balance and cumulative profit. Use the rows to draw an equity / profit chart (cumulative_profit or end_balance over period) and a profit-per-period bar chart. Amounts are in the account currency (USC on cent accounts). Periods are cut on MT5 server time.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      period: z.enum(PERIODS).default("monthly").describe("Size of each row"),
      days: days.describe("0 = whole history since the first deal; N = the last N days on server time, today included"),
      last: z
        .int()
        .min(1)
        .optional()
        .describe("Return only the most recent N rows; the overall figures still cover the full range"),
    },
    async run({ period, days, last }, rt) {
      const { perf, account, warnings, balanceCheck } = await loadPerformance(rt.account().broker, period, days);
      const { buckets, ...overall } = perf;
      return {
        currency: account.currency,
        period,
        ...countedSince(account, days),
        ...openNow(account),
        overall,
        ...(balanceCheck && { balance_check: balanceCheck }),
        ...remarks("warnings", warnings),
        rows_total: buckets.length,
        rows: last ? buckets.slice(-last) : buckets,
      };
    },
  }),

  defineTool({
    name: "get_performance_breakdown",
    title: "Performance by symbol / session / hour / weekday / side / magic",
    description:
      "Closed trades grouped by symbol, magic number (0 = none, as by hand in MT5; the user's own orders in this app share one with the AI's), side, the hour or weekday the trade was opened (server time) or the market session (in UTC; WIB = UTC+7). Hour groups also carry the hour in WIB, WITA and WIT. Per group: trades, win rate, net profit, average profit, profit factor, average holding time. Amounts are in the account currency.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    input: {
      by: z.enum(GROUPINGS).default("symbol"),
      days: days.describe("0 = whole history"),
      symbol: symbolText.optional().describe("Only this symbol"),
    },
    async run({ by, days, symbol: text }, rt) {
      const { trades, account, symbol, serverOffset, warnings } = await loadTrades(rt, days, text);
      const zoned = by === "hour" && Number.isInteger(serverOffset);
      const note = noteOn(by, zoned);
      if (trades.length === 0 && symbol) await refuseUnknown(rt, symbol);
      return {
        currency: account.currency,
        by,
        ...countedSince(account, days),
        ...(symbol !== undefined && { symbol }),
        server_utc_offset_hours: serverOffset,
        ...(note !== undefined && { note }),
        ...remarks("warnings", warnings),
        closed_trades: trades.length,
        groups: breakdownTrades(trades, by, serverOffset).map(
          (row): ZonedGroup => (zoned ? { ...row, ...indonesianHours(row.group, serverOffset) } : row),
        ),
      };
    },
  }),
];

function noteOn(by: Grouping, zoned: boolean): string | undefined {
  const old = "trades from before the broker's clock last changed for summer time may be an hour off";
  if (by === "session")
    return `group = session in which the position was opened, defined in UTC; WIB = UTC+7, WITA = UTC+8, WIT = UTC+9; ${old}`;
  if (by === "weekday") return "group = day on which the position was opened, server time";
  if (by !== "hour") return undefined;
  return zoned
    ? `group = hour the position was opened, server time; wib/wita/wit = same hour in Indonesian time, where ${old}`
    : "group = hour the position was opened, server time (server offset is not a whole hour, so no WIB conversion)";
}
