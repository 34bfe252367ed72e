/*
 * Shared test data: a valid watch on gold, a market and a limit finding for it, board settings,
 * and the CLI steps that hand in a report.
 */
import { type Finding, type WatchConfig, watchConfig } from "../shared/watch.ts";
import type { CliStep } from "../sim/cli/install.ts";

/**
 * `more` is spread last, so it wins, and it replaces a nested value such as `schedule` whole.
 * Parsing comes after the merge.
 */
export const goldWatch = (more: Partial<WatchConfig> = {}): WatchConfig =>
  watchConfig.parse({
    symbols: ["XAUUSD"],
    timeframe: "M15",
    every_min: 5,
    schedule: { kind: "simple", days: [0, 1, 2, 3, 4, 5, 6], all_day: true },
    brief: "Buy a pullback.",
    ...more,
  });

/** With gold at 2000, 0.01 lot of either risks 10 USD. */
export const GOLD_BUY: Finding = {
  symbol: "XAUUSD",
  side: "buy",
  order_type: "market",
  sl: 1990,
  tp: 2020,
  reason: "The trend holds.",
  valid_minutes: 60,
};
export const GOLD_LIMIT: Finding = { ...GOLD_BUY, order_type: "limit", entry: 1995, sl: 1985 };

export const BOARD_SETTINGS = {
  dryRun: false,
  watchParallel: 10,
  watchSizeMode: "lot",
  watchSizeLot: 0.01,
  watchSizePercent: 1,
} as const;

/** A round of the scripted AI program. */
export const reporting = (report: object): CliStep[] => [
  { call: "get_positions" },
  { call: "report_watch_result", args: { summary: "Gold is rising.", ...report } },
  { say: "Handed in." },
];
