import { isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";

/** Whether it tells that the total target of a grid wasn't set when the line broke, or may not have been. */
export const isOfLateTarget = (reason: Reason): boolean => isFor([reason], "grid_target_waits", "grid_target_unsure");

/** Whether the EA watches by now what these reasons tell of as not set. */
export function useLateTarget(
  gridId: number | undefined,
  why: readonly Reason[] | undefined,
  account: string | undefined,
): boolean {
  const { accounts } = useApp();
  const isLate = why?.some(isOfLateTarget) ?? false;
  const grids = useTool("list_grids", { account }, 2000, isLate).data;
  // Until its terminal has the broker back, the EA may have it for the first orders alone.
  const isLinked = accounts.find(({ key }) => key === account)?.brokerUp !== false;
  return isLate && isLinked && (grids?.some((grid) => grid.grid_id === gridId && grid.basket_profit !== null) ?? false);
}
