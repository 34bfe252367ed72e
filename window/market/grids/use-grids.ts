import { useMemo } from "react";
import { groupGrids } from "../../../core/risk/bundles/group-grids.ts";
import type { RunningGrid } from "../../grids/running-grid.ts";
import { useOrders, usePositions } from "../context.tsx";

/** Those that run on the account, the latest first. */
export function useGrids(): RunningGrid[] {
  const [positions, orders] = [usePositions(), useOrders()];
  return useMemo(() => groupGrids(positions ?? [], orders ?? []), [positions, orders]);
}

export const useGridCount = (): number => useGrids().length;
