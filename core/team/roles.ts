/*
 * Decides which tools each AI role's session gets, and ties a call to its role and case through a
 * source string. One function writes that string and another reads it back, so the two must keep
 * the same format.
 */
import { AI_ROLES, type ReportRole, type TeamRole } from "../../shared/team.ts";
import { type SeatName, sourceOf } from "../call/call.ts";

const MARKET_READS = [
  "get_symbol_info",
  "get_quotes",
  "get_candles",
  "get_indicators",
  "get_market_regime",
  "get_market_structure",
  "detect_patterns",
  "find_entry_zones",
  "get_technicals_rating",
  "get_session_stats",
  "get_economic_calendar",
];

/**
 * The challenger gets the market reads alone, without positions or pending orders.
 */
const ROLE_READS: Record<TeamRole, string[]> = {
  analyst: [...MARKET_READS, "get_positions", "get_pending_orders"],
  challenger: MARKET_READS,
  risk: [
    "get_account_summary",
    "get_positions",
    "get_pending_orders",
    "get_trade_limits",
    "get_risk_budget",
    "get_exposure",
    "get_correlation",
    "get_symbol_info",
    "get_quotes",
    "get_economic_calendar",
    "get_spread_history",
    "calc_margin",
  ],
  guard: [...MARKET_READS, "get_positions", "get_pending_orders"],
  reviewer: ["get_trade_history", "get_candles", "get_positions", "get_journal"],
};

const ROLE_TOOLS: Record<TeamRole, string[]> = {
  analyst: ["submit_analysis"],
  challenger: ["submit_challenge"],
  risk: ["submit_risk_review"],
  guard: ["report_guard", "guard_move_stop", "guard_close_position"],
  reviewer: ["submit_review", "log_decision"],
};

/** All that a role's session is offered. */
export const roleTools = (role: TeamRole): string[] => [...ROLE_READS[role], "get_team_case", ...ROLE_TOOLS[role]];

/**
 * A role name outside lower-case letters, or an id that isn't all digits, would no longer be
 * matched by `teamCaller`.
 */
export const teamSource = (role: ReportRole, caseId: number): SeatName => `team:${role}:${caseId}`;

/** The seat that a call comes from; none for every other caller. */
export function teamCaller(source = sourceOf()): { role: TeamRole; caseId: number } | undefined {
  // "team:risk:12" yields "risk" and "12"; without a match the empty array leaves both undefined,
  // and so no role is found.
  const [, name, id] = /^team:([a-z]+):(\d+)$/.exec(source ?? "") ?? [];
  const role = AI_ROLES.find((role) => role === name);
  return role && { role, caseId: Number(id) };
}
