import { SENDING_TOOLS } from "../../core/tools/rights.ts";
import type { AiPhase } from "../../shared/ai-activity.ts";

/** Tools whose phase their name alone doesn't tell. */
const PHASES: Partial<Record<AiPhase, readonly string[]>> = {
  1: ["get_team_case", "list_team_cases", "get_team_report", "bridge_status"],
  2: [
    "submit_challenge",
    "get_market_regime",
    "get_market_structure",
    "detect_patterns",
    "find_entry_zones",
    "run_backtest",
    "run_grid_backtest",
    "get_session_stats",
    "get_spread_history",
    "save_chart_drawing",
    "draw_chart_analysis",
    "highlight_on_chart",
    "scan_symbols",
    "get_seasonality",
    "get_correlation",
  ],
  3: [
    "submit_analysis",
    "submit_risk_review",
    "save_trade_plan",
    "calc_lot_size",
    "calc_margin",
    "calc_swap",
    "get_risk_budget",
    "get_trade_plans",
    "save_strategy",
    "get_strategies",
    "set_strategy_status",
    "attach_to_strategy",
  ],
  5: [
    "guard_move_stop",
    "guard_close_position",
    "report_guard",
    "submit_review",
    "preview_auto_stop",
    "wait_for_event",
    "log_decision",
    "send_notification",
    "render_daily_report",
    "add_journal_note",
    "save_handoff",
    "save_session_summary",
  ],
  4: [...SENDING_TOOLS, "cancel_automation"],
};

const BY_NAME = new Map<string, AiPhase>();
// 5 comes after 4 and replaces it: the guard's tools send orders too, but belong to the guarding.
for (const phase of [4, 5, 3, 2, 1] as const) for (const tool of PHASES[phase]!) BY_NAME.set(tool, phase);

/** Where in a trade's course a tool stands; looking after the window or the settings belongs nowhere. */
export function phaseOf(tool: string): AiPhase | undefined {
  if (/_ui_|screenshot|settings|chart_view|automations/.test(tool)) return undefined;
  const known = BY_NAME.get(tool);
  if (known) return known;
  if (/^(preview|close)_/.test(tool)) return 4;
  if (tool.includes("indicator")) return 2;
  return /^(get|list)_/.test(tool) ? 1 : undefined;
}
