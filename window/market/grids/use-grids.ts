/*
 * Groups the account's positions and pending orders into running grids, and narrows these to the
 * chart's symbol for drawing.
 */
import { useMemo } from "react";
import { groupGrids } from "../../../core/risk/bundles/group-grids.ts";
import type { RunningGrid } from "../../grids/running-grid.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";

/** Those that run on the account, the latest first. */
export function useGrids(): RunningGrid[] {
  const [positions, orders] = [usePositions(), useOrders()];
  const magic = useMarket().limits?.server_limits.magic;
  // A list that hasn't come counts as empty, so there may be fewer grids until both are there.
  return useMemo(() => groupGrids(positions ?? [], orders ?? [], magic), [positions, orders, magic]);
}

/** Those of the chart's symbol. */
export function useChartGrids(): RunningGrid[] {
  const { brokerSymbol } = useMarket();
  const grids = useGrids();
  // Grids carry the broker's symbol name, so they are compared with that one.
  return useMemo(() => grids.filter(({ symbol }) => symbol === brokerSymbol), [grids, brokerSymbol]);
}

export const useGridCount = (): number => useGrids().length;
