import type { TeamBoardCase } from "../../shared/desks.ts";
import type { ToolAnswer } from "../base/data/tools.ts";

/** One case with all its notes. */
export type ShownCase = ToolAnswer<"get_team_case">;

type Standing = Pick<TeamBoardCase, "status" | "mode" | "sending">;

export const isRunning = ({ status }: Pick<Standing, "status">): boolean => status !== "done";

/** Whether an order waits for the user's yes. One that was sent is never offered again, even if its fate is unknown. */
export const waitsForUser = ({ status, mode, sending }: Standing): boolean =>
  status === "approved" && mode === "advisor" && !sending;

/** The order has left, and a look at the broker did not tell what became of it. */
export const hasUnknownFate = ({ sending, summary }: Pick<TeamBoardCase, "sending" | "summary">): boolean =>
  sending && summary !== null;

/** A position is open, and the expert doesn't move its stop as planned; the summary says why. */
export const lacksRule = ({ status, summary }: Pick<TeamBoardCase, "status" | "summary">): boolean =>
  status === "active" && summary !== null;

/** The order should be gone, and the broker hasn't let go of it yet; the summary says why. */
export const isStillVoid = ({ status, summary }: Pick<TeamBoardCase, "status" | "summary">): boolean =>
  status === "waiting_entry" && summary !== null;

/** While its orders are being sent, a cancel holds back those that have not left yet. */
export const canCancel = ({ status }: Pick<Standing, "status">): boolean =>
  status !== "done" && status !== "active" && status !== "reviewing";

export const canRetry = ({ outcome }: Pick<TeamBoardCase, "outcome">): boolean =>
  outcome === "failed" || outcome === "cancelled" || outcome === "expired";

/**
 * What "Try again" asks for. It chooses no mode: for a case that was automatic, the setting of now decides, also where only that
 * one order had been left to its user.
 */
export const sameAgain = ({ symbol, request, mode, was_auto }: ShownCase) => ({
  symbol,
  request,
  ...(mode === "advisor" && !was_auto && { mode }),
});

/** The chosen case, else the newest that runs, else the newest; never one that could not be read. */
export function caseToShow(
  chosen: number | undefined,
  cases: readonly Pick<TeamBoardCase, "id" | "status">[],
  unreadable: readonly number[],
): number | undefined {
  if (chosen !== undefined && !unreadable.includes(chosen)) return chosen;
  const left = cases.filter(({ id }) => !unreadable.includes(id));
  return (left.find(isRunning) ?? left.at(0))?.id;
}
