import { t } from "../../shared/i18n/t.ts";
import type { ReportRole, TeamCaseStatus, TeamNote } from "../../shared/team.ts";

/** Whoever can stand beside a step or a note. */
export type Actor = ReportRole | TeamNote["role"];

const NAMES: Record<Actor, () => string> = {
  analyst: () => t("Analis"),
  challenger: () => t("Penentang"),
  risk: () => t("Manajer risiko"),
  executor: () => t("Eksekutor"),
  guard: () => t("Penjaga posisi"),
  reviewer: () => "Reviewer",
  app: () => t("Aplikasi"),
  user: () => t("Anda"),
};

export const isActor = (role: string): role is Actor => Object.hasOwn(NAMES, role);

export const teamRoleName = (role: string): string => (isActor(role) ? NAMES[role]() : role);

/** The program itself works these, not an AI. */
export const AUTO_ROLES: readonly Actor[] = ["executor", "guard"];

const STAGES = {
  new: "analyst",
  analysing: "analyst",
  challenging: "challenger",
  risk_review: "risk",
  approved: "executor",
  waiting_entry: "executor",
  active: "guard",
  reviewing: "reviewer",
  done: undefined,
} as const satisfies Record<TeamCaseStatus, ReportRole | undefined>;

/** The role that works a case while it has this status. */
export const stageRole = <Status extends TeamCaseStatus>(status: Status) => STAGES[status];
