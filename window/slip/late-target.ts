import { isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { useTool } from "../base/data/use-tool.ts";

/** Whether it tells that the total target of a grid wasn't set as that was sent, or may not have been. */
export const isOfLateTarget = (reason: Reason): boolean => isFor([reason], "grid_target_waits", "grid_target_unsure");

/** Whether the EA watches by now what these reasons tell of as not set. */
export function useLateTarget(
  gridId: number | undefined,
  why: readonly Reason[] | undefined,
  account: string | undefined,
): boolean {
  const isLate = why?.some(isOfLateTarget) ?? false;
  const grids = useTool("list_grids", { account }, 2000, isLate).data;
  const grid = grids?.find((one) => one.grid_id === gridId);
  return isLate && grid !== undefined && grid.basket_profit !== null && grid.target_not_set_yet === undefined;
}
