/*
 * Turns a stored team case into what the tools answer: some inner fields are dropped, the turn is
 * read from the status, and the risk record is rebuilt for the reader. caseView does this and
 * leaves the risk part to riskView, which shortens the checks only when a model reads the answer
 * itself.
 */
import { lotWaiting, type RiskCheck, type TeamCase, TURN } from "../../../shared/team.ts";
import { isFound } from "../../../shared/team-checks.ts";
import { splitLot } from "../../risk/volume.ts";
import { readByAi } from "../tables.ts";

/** An AI has the words already. */
function forAi(check: RiskCheck) {
  const { why, ...told } = check;
  return isFound(check) ? told : { ...told, unknown: true };
}

function riskView({ plan, risk }: TeamCase) {
  const { checks, lot, decision, reason, lock, lot_step, min_lot = null } = risk;
  // Gives null without a total, a plan or a lot step, so a case with no lock has no approved
  // split.
  const split = (total?: number | null) =>
    total && plan && lot_step ? splitLot(total, plan.tps.length, lot_step) : null;
  return {
    checks: readByAi() ? checks.map(forAi) : checks,
    lot,
    decision,
    reason,
    approved_lot: lock?.lot ?? null,
    approval_expires_at: lock?.expires_at ?? null,
    ...(plan &&
      lot_step !== undefined && {
        lot_is: "the total for all targets; each target is one position",
        lot_split: split(lot),
        approved_lot_split: split(lock?.lot),
        min_lot,
      }),
  };
}

/** A case as every tool answers it. `sending`: its order has left, and what became of it is not known yet. */
export function caseView(one: TeamCase) {
  const { account, attempts, hand, ...shown } = one;
  const { sending, taken_by, was_auto, opened: last_open_lot } = hand;
  const turn = TURN[one.status];
  const still_waiting_lot = lotWaiting(one);
  // risk has to come after the spread, which still carries the stored record under the same name.
  return {
    ...shown,
    turn,
    sending: sending !== undefined,
    ...(was_auto && { was_auto }),
    ...(taken_by && { taken_by }),
    ...(still_waiting_lot && { still_waiting_lot }),
    ...(one.status === "active" && last_open_lot && { last_open_lot }),
    risk: riskView(one),
  };
}
