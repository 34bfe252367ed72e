/*
 * Runs the real performance analysis over a made-up history of one payment and up to 160 closed
 * trades. The history and its balance are fixed at load; each tool call then computes its summary
 * or breakdown anew from them. With the scene "empty" only the payment is left.
 */
import { breakdownTrades } from "../../../core/analysis/performance/breakdown.ts";
import { closedTradeSteps } from "../../../core/analysis/performance/closed-trades.ts";
import { startOfLast } from "../../../core/analysis/performance/days.ts";
import { performanceSteps } from "../../../core/analysis/performance/summary.ts";
import { paid, won } from "../../../core/analysis/sample-account.ts";
import { atOnce } from "../../../core/analysis/steps.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";

const DAY = 86_400;
const SYMBOLS = ["XAUUSD", "EURUSD", "BTCUSD", "USDJPY"];
const now = Math.floor(Date.now() / 1000);
const start = now - 120 * DAY;

/**
 * One close every 0.73 days, so the last falls at day 116.8 of 120 and none lies in the future.
 * Results run from -36 to 44, losses included.
 */
const closes = Array.from({ length: scene("empty") ? 0 : 160 }, (_, i) =>
  won(start + (i + 1) * 0.73 * DAY, Math.round(4 + 40 * Math.sin(i * i)), { symbol: SYMBOLS[i % SYMBOLS.length] }),
);
const history = [paid(start, 9400), ...closes];
const balance = history.reduce((sum, { profit }) => sum + profit, 0);

export const tools: ToolAnswers = {
  get_performance({ period = "monthly", days }) {
    // Without days, or with 0, no part is passed and the whole history counts.
    const part = days ? { from: startOfLast(days, now), balanceNow: balance } : undefined;
    const { buckets, ...overall } = atOnce(performanceSteps(history, period, part));
    return { currency: "USD", period, overall, warnings: [], rows_total: buckets.length, rows: buckets };
  },
  get_performance_breakdown({ by = "symbol", days = 0 }) {
    const from = startOfLast(days, now);
    // Trades are built from the full history first and filtered by closing time afterwards, so
    // cutting the period can't tear a trade apart.
    const trades = atOnce(closedTradeSteps(history)).filter(({ close_time }) => close_time >= from);
    const groups = breakdownTrades(trades, by);
    return { currency: "USD", by, server_utc_offset_hours: 0, warnings: [], closed_trades: trades.length, groups };
  },
};
