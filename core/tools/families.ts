/*
 * Gathers the tool families that the other modules define into one ordered list, and flattens that
 * into the single array of tools that the listing is made from. A family's place in FAMILIES sets
 * where its tools stand; the imports have an order of their own that means nothing. Both lists are
 * built once, when the module loads. The order also matters to the listing: it writes a long input
 * shape out at the first tool that has it, and later tools refer back to that one, so moving a
 * family can move the full text to another tool.
 */
import { openPositionTools } from "./account/open-positions.ts";
import { performanceTools } from "./account/performance.ts";
import { riskTools } from "./account/risk.ts";
import { weeklyReviewTools } from "./account/weekly-review.ts";
import { accountTools } from "./accounts.ts";
import { automationTools } from "./agent/automations.ts";
import { bracketTools } from "./agent/bracket.ts";
import { conditionalTools } from "./agent/conditional.ts";
import { planTools } from "./agent/plans.ts";
import { scheduleTaskTools, updateTaskTools } from "./agent/tasks.ts";
import { tellingTools } from "./agent/telling.ts";
import { waitTools } from "./agent/wait.ts";
import { alertTools } from "./alerts.ts";
import { controlTools } from "./app/controls.ts";
import { chartIndicatorTools } from "./app/indicators.ts";
import { layoutTools } from "./app/layout.ts";
import { windowTools } from "./app/window.ts";
import { drawingTools } from "./chart/drawings.ts";
import { structureSetTools } from "./chart/structure-sets.ts";
import { chartViewTools } from "./chart/view.ts";
import { chartScriptTools } from "./chart-scripts.ts";
import { preferenceTools } from "./context/preferences.ts";
import { contextRemovalTools } from "./context/removal.ts";
import { sessionTools } from "./context/session.ts";
import { strategyTools } from "./context/strategies.ts";
import { backtestTools } from "./market/backtest.ts";
import { calendarTools } from "./market/calendar.ts";
import { correlationTools } from "./market/correlation.ts";
import { costTools } from "./market/costs.ts";
import { exportTools } from "./market/export.ts";
import { gridBacktestTools } from "./market/grid-backtest.ts";
import { habitTools } from "./market/habits.ts";
import { indicatorTools } from "./market/indicators.ts";
import { lotSizeTools } from "./market/lot-size.ts";
import { quoteTools } from "./market/quotes.ts";
import { ratingTools } from "./market/rating.ts";
import { regimeTools } from "./market/regime.ts";
import { scanTools } from "./market/scan.ts";
import { structureTools } from "./market/structure.ts";
import { watchlistTools } from "./market/watchlists.ts";
import { memoryTools } from "./memory.ts";
import { accountReads } from "./read/account.ts";
import { bridgeStatusTools } from "./read/bridge-status.ts";
import { candleReads } from "./read/candles.ts";
import { symbolReads } from "./read/symbols.ts";
import { tradeHistoryTools } from "./read/trade-history.ts";
import { performanceReportTools } from "./reports/performance.ts";
import { periodReportTools } from "./reports/periods.ts";
import { riskReportTools } from "./reports/risk.ts";
import { routineTools } from "./routines/routines.ts";
import { teamCaseTools } from "./team/cases.ts";
import { teamHandIns } from "./team/hand-ins.ts";
import type { AnyTool } from "./tool.ts";
import { auditTools } from "./trade/audit.ts";
import { bundleTools } from "./trade/bundles.ts";
import { pauseTools } from "./trade/pause.ts";
import { previewTools } from "./trade/previews.ts";
import { sendingTools } from "./trade/sending.ts";
import { watchReportTools } from "./watch/report.ts";
import { watchTools } from "./watch/watches.ts";

/** Every tool that there is. Callers see them in this order. */
export const FAMILIES = [
  bridgeStatusTools,
  accountReads,
  symbolReads,
  candleReads,
  tradeHistoryTools,
  accountTools,
  regimeTools,
  calendarTools,
  ratingTools,
  scanTools,
  quoteTools,
  watchlistTools,
  habitTools,
  structureTools,
  drawingTools,
  structureSetTools,
  backtestTools,
  gridBacktestTools,
  costTools,
  previewTools,
  bundleTools,
  sendingTools,
  pauseTools,
  auditTools,
  alertTools,
  memoryTools,
  weeklyReviewTools,
  bracketTools,
  waitTools,
  planTools,
  tellingTools,
  conditionalTools,
  scheduleTaskTools,
  automationTools,
  updateTaskTools,
  sessionTools,
  preferenceTools,
  strategyTools,
  contextRemovalTools,
  performanceTools,
  riskTools,
  performanceReportTools,
  riskReportTools,
  periodReportTools,
  openPositionTools,
  lotSizeTools,
  indicatorTools,
  correlationTools,
  exportTools,
  chartViewTools,
  chartScriptTools,
  windowTools,
  chartIndicatorTools,
  layoutTools,
  controlTools,
  routineTools,
  teamCaseTools,
  teamHandIns,
  watchTools,
  watchReportTools,
] as const;

/**
 * Flattening goes one level deep: the tools of the first family come first, in that family's own
 * order, then those of the second. That is why one module can give two families that stand apart,
 * as scheduleTaskTools and updateTaskTools do with automationTools between them. Nothing is sorted
 * and no duplicate is dropped, so a family entered twice would give its tools twice. The const
 * assertion keeps each family's own type in FAMILIES, while the annotation here widens the tools
 * to AnyTool, for code that treats them all alike.
 */
export const TOOLS: readonly AnyTool[] = FAMILIES.flat();
