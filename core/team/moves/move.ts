import {
  type TeamCase,
  type TeamCaseStatus,
  type TeamNote,
  type TeamRole,
  TURN,
  TURN_MINUTES,
} from "../../../shared/team.ts";
import { iso } from "../../iso.ts";
import { TeamError } from "../error.ts";

/** How long a note's sentence may be. */
export const SENTENCE = 400;

export type NewNote = Pick<TeamNote, "role" | "kind" | "text"> & { data?: TeamNote["data"] };
type Fixed = "id" | "account" | "symbol" | "request" | "mode" | "challenger" | "simulated" | "trigger" | "created_at";
type Change = Partial<Omit<TeamCase, Fixed>> & { notes?: NewNote[] };

/**
 * One step of a case: given the case as it is stored now, it answers what changes, or nothing, or throws its refusal.
 * Whoever waited before a move thus never writes over what happened meanwhile.
 */
export type Move = (now: TeamCase, at: { time: number; notes: () => TeamNote[] }) => Change | undefined;

/** The AI role whose turn this is. */
export function roleAt(status: TeamCaseStatus): TeamRole | undefined {
  const turn = TURN[status];
  return turn === "app" || turn === null ? undefined : turn;
}

export function deadlineAt(status: TeamCaseStatus, time: number): string | null {
  const role = roleAt(status);
  return role ? iso(time + TURN_MINUTES[role] * 60_000) : null;
}

export function turn({ id, status, outcome }: TeamCase, role: TeamRole | "app", expected: TeamCaseStatus): void {
  if (status === "done") throw new TeamError("closed", `team case ${id} has ended (${outcome ?? "done"})`);
  if (status !== expected) throw new TeamError("wrong_status", `team case ${id} is at "${status}", not "${expected}"`);
  if (TURN[expected] === role) return;
  throw new TeamError(
    "wrong_role",
    `the ${role} role may not do this: at "${expected}" it is the ${TURN[expected] ?? "nobody"}'s turn`,
  );
}

export const wrongStatus = ({ id }: TeamCase, what: string): TeamError =>
  new TeamError("wrong_status", `team case ${id} ${what}`);
