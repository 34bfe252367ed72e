/*
 * Puts together what the team board shows for the active account: its cases, the live sessions
 * that belong to them, and the figures over them. `teamBoard` fetches the account's facts once,
 * and the report, the shown cases, the session filter and today's counts all work from that one
 * list, so they can't disagree about which cases exist. Without a runtime or an active account the
 * same shape is still returned, built on an empty list.
 */
import type { Runtime } from "../../core/runtime.ts";
import { teamReport, today } from "../../core/team/report.ts";
import { MAX_CASES } from "../../core/team/store.ts";
import type { LiveTeamSession, TeamBoardCase, TeamBoardData } from "../../shared/desks.ts";
import { mayBeReal } from "../../shared/status.ts";
import { type TeamCase, TURN } from "../../shared/team.ts";

/**
 * Cuts only the cases that are shown. With 75 in the list, 60 are sent to the screen while the
 * summary and today's counts still cover all 75.
 */
const SHOWN_CASES = 60;

/** Who is at work, as the screen tells it. */
const TEAM_TURN = { ...TURN, waiting_entry: "app", active: "guard" } as const;

/**
 * Levels are given only while a plan is still open: an approved case has them until its sending
 * begins or it has an execution, and null from then on.
 */
function levelsOf({ plan, status, execution, hand }: TeamCase): TeamBoardCase["levels"] {
  if (!plan || execution || hand.sending || !["challenging", "risk_review", "approved"].includes(status)) return null;
  const { side, entry_from, entry_to, sl, tps } = plan;
  return { side, entry_from, entry_to, sl, tps };
}

/**
 * Names its fields one by one, so a field added to `TeamCase` doesn't reach the screen until it is
 * added here. A profit of 0 stays 0; null means that there is no figure yet.
 */
function boardCase(one: TeamCase): TeamBoardCase {
  const { id, symbol, request, status, outcome, summary, mode, simulated, created_at, updated_at } = one;
  return {
    ...{ id, symbol, request, status, outcome, summary, mode, simulated, created_at, updated_at },
    turn: TEAM_TURN[status],
    sent: one.execution !== null,
    sending: one.hand.sending !== undefined,
    taken_by: one.hand.taken_by,
    r: one.execution?.r ?? null,
    profit: one.execution?.profit ?? null,
    levels: levelsOf(one),
  };
}

/** The active account's cases and record; empty while there is none. */
export function teamBoard(rt: Runtime | undefined, live: readonly LiveTeamSession[]): TeamBoardData {
  const account = rt?.active;
  const on = rt && account ? accountFacts(rt, account) : undefined;
  const newest = on?.newest ?? [];
  const report = teamReport(newest);
  const { cases, executed, vetoed, closed, wins, tokens } = report;
  return {
    account: account ?? null,
    real: on?.real ?? false,
    sendAllowed: on?.sendOff === undefined,
    cases: newest.slice(0, SHOWN_CASES).map(boardCase),
    live: live.filter(({ caseId }) => newest.some(({ id }) => id === caseId)),
    summary: {
      ...{ cases, executed, vetoed, closed, wins, tokens },
      takenOver: report.taken_over,
      totalR: report.total_r,
      vetoRight: report.veto_right,
      vetoGraded: report.veto_graded,
      costUsd: report.cost_usd,
    },
    today: { ...today(newest), maxCases: on?.settings.dailyCases ?? 0, maxCalls: on?.settings.dailyCalls ?? 0 },
    roles: on ? report.roles.map(({ cost_usd, ...row }) => ({ ...row, costUsd: cost_usd })) : [],
  };
}

/**
 * The cases are listed inside `withAccount` because `list` is given no account of its own.
 */
const accountFacts = (rt: Runtime, account: string) => ({
  newest: rt.withAccount(account, () => rt.team.list({ limit: MAX_CASES })),
  real: mayBeReal(rt.book.get(account)),
  sendOff: rt.hooks.teamSendOff(account),
  settings: rt.hooks.teamSettings(),
});
