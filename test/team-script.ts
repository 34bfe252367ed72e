import type { TeamPlan } from "../shared/team.ts";
import type { CliScript, CliStep } from "../sim/cli/install.ts";

const turn = (call: string, args: object, before: CliStep[] = []): CliStep[] => [
  { call: "get_team_case" },
  ...before,
  { call, args: { ...args } },
  { say: "Handed in." },
];

/** A team of the scripted AI program in which every role does its work, and this plan is approved. */
export const agreeingTeam = (plan: TeamPlan): CliScript => ({
  briefs: {
    "the ANALYST": turn("submit_analysis", plan, [{ call: "get_positions" }]),
    "the CHALLENGER": turn("submit_challenge", { severity: "low", objections: ["The level is crowded."] }),
    "the RISK MANAGER": turn("submit_risk_review", { decision: "approve", reason: "Within the limits." }),
    "the POSITION GUARD": turn("report_guard", { text: "The stop is where it belongs." }),
    "the REVIEWER": turn("submit_review", { summary: "It went as planned.", grades: [] }),
  },
});
