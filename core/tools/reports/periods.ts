/*
 * Builds the pages for a day, a week and a month. Each run gathers its period's data, saves a page
 * named after that period and returns the main figures beside it. The daily and weekly tools leave
 * the gathering to a builder, while the monthly one fetches deals, account and positions itself
 * and picks its month by the broker's clock, not the local one.
 */
import { z } from "zod";
import { toAi, unfit } from "../../../shared/refusals/refusals.ts";
import { round } from "../../analysis/round.ts";
import { inTurns } from "../../in-turns.ts";
import { renderDailyHtml } from "../../report/daily-page.ts";
import { buildDailyReport, dailyFigures } from "../../report/daily-report.ts";
import { BY_SECOND } from "../../report/report-file.ts";
import { monthBefore, monthFigures } from "../../report/statement.ts";
import { renderStatementHtml } from "../../report/statement-page.ts";
import { pageWarning } from "../../report/warnings.ts";
import { renderWeeklyHtml } from "../../report/weekly-page.ts";
import { buildWeeklyReview } from "../../report/weekly-review.ts";
import { defineTool } from "../tool.ts";
import { EXPORTS, ofAccount, PAGE, saveReport } from "./report-tool.ts";

/** Pages about one day, one week, one month. */
export const periodReportTools = [
  defineTool({
    name: "render_daily_report",
    title: "Daily report of what the AI did",
    description:
      "Writes an HTML page about one day (WIB) on this account: every order step an AI took with its outcome (sent, DRY_RUN, refused by the risk guard and why), the decisions it logged, trade plans, conditional orders and scheduled tasks, and all positions that closed on the account, also those of the user and of other EAs. Gives the file path and the same facts as numbers. For the user to check an autonomous AI at the end of the day.",
    ...EXPORTS,
    unasked: "auto-orders",
    input: { days_ago: z.int().min(0).max(30).default(0).describe("0 = today, 1 = yesterday") },
    // The file name comes from the day that the builder settled on, not from days_ago, so the name
    // and the content agree.
    async run({ days_ago }, rt) {
      const data = await buildDailyReport(rt, days_ago);
      const report = { name: `daily-${data.day}`, data, render: renderDailyHtml, stamping: BY_SECOND };
      return { ...(await saveReport(rt, report)), ...dailyFigures(data) };
    },
  }),

  defineTool({
    name: "render_weekly_review",
    title: "Weekly review as a chart page",
    description: `One trading week (Monday to Sunday, server time) as a page: profit per day, results per symbol, side and session, best and worst trades, journal notes, alerts and automatic stop moves.${PAGE}`,
    ...EXPORTS,
    input: { weeks_ago: z.int().min(0).max(520).default(0).describe("0 = the current week, 1 = last week") },
    // The review is built from the runtime, while the account is fetched beside it only for what
    // ofAccount puts on the page.
    async run({ weeks_ago }, rt) {
      const [review, account] = await Promise.all([buildWeeklyReview(rt, weeks_ago), rt.account().broker.getAccount()]);
      const { week, currency, summary, closed_trades } = review;
      const data = { ...(await ofAccount(rt, account)), review };
      // The first ten characters of week.from are the length of a YYYY-MM-DD date, which leaves
      // any time of day out of the file name. A week without a summary reports a profit of 0 but a
      // return of null, as no percentage was worked out.
      return {
        ...(await saveReport(rt, { name: `weekly-${week.from.slice(0, 10)}`, data, render: renderWeeklyHtml })),
        week,
        currency,
        profit: summary?.profit ?? 0,
        return_pct: summary?.return_pct ?? null,
        closed_trades,
        warnings: review.warnings,
      };
    },
  }),

  defineTool({
    name: "render_monthly_statement",
    title: "Monthly statement (printable)",
    description: `One month on one page, ready to print or save as PDF: opening and closing balance, deposits, withdrawals, net profit, return and trading costs, the same lines in the account currency, USD and rupiah, profit per day, trades and results per symbol.${PAGE}`,
    ...EXPORTS,
    input: {
      month: z
        .string()
        .regex(/^\d{4}-(0[1-9]|1[0-2])$/, "expected YYYY-MM with a month from 01 to 12")
        .optional()
        .describe("YYYY-MM; default: the current month (server time)"),
      months_ago: z.int().min(0).max(120).optional().describe("Alternative to month: 0 = this month, 1 = last month"),
    },
    async run({ month: named, months_ago = 0 }, rt) {
      const { broker } = rt.account();
      // The whole history with balance operations is read even for one month: the statement shows
      // deposits and withdrawals, and its figures are worked out from all deals together with the
      // present balance.
      const [deals, account, positions] = await Promise.all([
        broker.getHistory(0, true),
        broker.getAccount(),
        broker.getPositions(),
      ]);
      const thisMonth = monthBefore(account.server_time, 0);
      // A named month wins over months_ago if both are given; with neither, months_ago is 0 and
      // the current month is used.
      const month = named ?? monthBefore(account.server_time, months_ago);
      // Comparing as text works because the year and the zero-padded month have a fixed width:
      // "2030-12" sorts before "2031-01". Without the padding, month 9 would sort after month 10.
      // The current month itself passes.
      if (month > thisMonth) throw unfit(`${month} has not begun yet: it is ${thisMonth} on the broker's clock`);
      const { warnings, ...figures } = await inTurns(monthFigures(deals, month, account.balance));
      const whose = await ofAccount(rt, account);
      const open_now = { positions: positions.length, floating: round(account.profit), equity: account.equity };
      // The open positions are those of this moment, so they are added only to the current month's
      // page; a finished month gets no open_now at all.
      const data = {
        ...whose,
        holder: account.name,
        ...figures,
        warnings: warnings.map(pageWarning),
        ...(month === thisMonth && { open_now }),
        generated_at: new Date().toISOString(),
      };
      // The rates are taken from the same ofAccount result that went into the page, so the answer
      // and the page use the same ones.
      return {
        ...(await saveReport(rt, { name: `statement-${month}`, data, render: renderStatementHtml })),
        month,
        currency: account.currency,
        summary: figures.month_row,
        trades: figures.trades.count,
        usd_per_unit: whose.fx.usd_per_unit,
        idr_per_usd: whose.fx.idr_per_usd,
        warnings: warnings.map(toAi),
      };
    },
  }),
];
