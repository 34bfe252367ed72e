import { type Refusal, refuse } from "../../../shared/refusals/refusals.ts";
import {
  type TeamCase,
  type TeamCaseStatus,
  type TeamNote,
  type TeamRole,
  TURN,
  TURN_MINUTES,
} from "../../../shared/team.ts";
import { iso } from "../../iso.ts";

/** How long a note's sentence may be. */
export const SENTENCE = 400;

/** `at` (ms): when it happened, unless that is now. */
export type NewNote = Pick<TeamNote, "role" | "kind" | "text"> & { data?: TeamNote["data"]; at?: number };
type Fixed = "id" | "account" | "symbol" | "request" | "challenger" | "simulated" | "trigger" | "created_at";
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
  if (status === "done") throw refuse("case_over", { number: id, outcome: outcome ?? "done" });
  if (status !== expected) throw elsewhere({ id }, `is at "${status}", not "${expected}"`);
  if (TURN[expected] === role) return;
  throw unfit(`the ${role} role may not do this: at "${expected}" it is the ${TURN[expected] ?? "nobody"}'s turn`);
}

/** The case stands where this can't be done; `what` says so to an AI. */
export const elsewhere = ({ id }: Pick<TeamCase, "id">, what: string): Refusal =>
  refuse("case_elsewhere", { number: id, what });

/** What a role hands in can't be taken; `rule` tells it what to hand in instead. */
export const unfit = (rule: string): Refusal => refuse("hand_in_unfit", { rule });
