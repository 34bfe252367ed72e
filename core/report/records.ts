import type { Timeframe } from "../../shared/timeframes.ts";
import type { EquityEstimate } from "../analysis/equity.ts";
import type { GridAnalysis } from "../analysis/grid.ts";
import type { BreakdownGroup, Grouping } from "../analysis/performance/breakdown.ts";
import type { PerformanceBucket } from "../analysis/performance/buckets.ts";
import type { Period } from "../analysis/performance/days.ts";
import type { PerformanceSummary } from "../analysis/performance/summary.ts";
import type { StressTestResult } from "../analysis/stress.ts";
import type { StuckPositionsReport } from "../analysis/stuck-positions.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import type { FxInfo } from "../broker/usd-rates.ts";
import type { EquityRow } from "../store/equity.ts";
import type { WeeklyReview } from "./weekly-review.ts";

/** Figures first, page after: a page is made from one finished record, and reads nothing else. */
export interface OfAccount {
  /** The login, and the server in brackets. */
  account: string;
  currency: string;
  fx: FxInfo;
}

export interface PerformancePageData extends OfAccount {
  period: Period;
  generated_at: string;
  /** Of the whole range, also when only its newest rows are drawn. */
  overall: Omit<PerformanceSummary, "buckets">;
  rows: PerformanceBucket[];
  /** Whether money was paid in or out since the account was opened. */
  paid_since: boolean;
  warnings: string[];
  open: { floating: number; equity: number; balance: number; positions: number };
}

export interface WeeklyReportData extends OfAccount {
  review: WeeklyReview;
}

type Entry = "ticket" | "type" | "volume" | "price_open" | "magic";

export interface GridReportData extends OfAccount {
  analysis: GridAnalysis;
  digits: number;
  positions: (Pick<Position, Entry> & { floating: number })[];
  pending: Pick<PendingOrder, Entry>[];
  /** With the orders that fill on the way; none where none waits. */
  stress:
    | Pick<
        StressTestResult,
        "stop_out_price" | "stop_out_move" | "stop_out_unknown" | "protection_left_out" | "joins_left_out"
      >
    | undefined;
  warnings: string[];
}

export interface BreakdownReportData extends OfAccount {
  server_utc_offset_hours: number;
  /** Shown first. */
  by: Grouping;
  symbol?: string;
  days: number;
  first_trade: string | null;
  last_trade: string | null;
  sets: Record<Grouping, BreakdownGroup[]>;
  warnings: string[];
}

/** Times are unix seconds of the broker's clock. */
export interface RiskReportData extends OfAccount {
  now: EquityRow;
  equity: EquityEstimate & { timeframe: Timeframe };
  balance_drawdown: { amount: number; pct: number | null };
  recorded: { count: number; first: number | null; min_equity: number | null; min_equity_time: number | null };
  /** How many orders wait. */
  pending: number;
  /** The nearest stop-out first, then the symbol with the most lots. */
  stress: StressTestResult[];
  stuck: StuckPositionsReport;
  digits: Record<string, number>;
  warnings: string[];
}

export interface StatementReportData extends OfAccount {
  /** Never shown: some brokers put the account's type there. Left out while its user hides logins and brokers. */
  holder?: string;
  month: string;
  month_row: PerformanceBucket | null;
  days: PerformanceBucket[];
  days_differ_from_closes: boolean;
  by_symbol: BreakdownGroup[];
  trades: { count: number; wins: number; best: number | null; worst: number | null };
  warnings: string[];
  /** Only in the running month. */
  open_now?: { positions: number; floating: number; equity: number };
  generated_at: string;
}
