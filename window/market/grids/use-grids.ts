import { useMemo } from "react";
import { groupGrids } from "../../../core/risk/bundles/group-grids.ts";
import type { RunningGrid } from "../../grids/running-grid.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";

/** Those that run on the account, the latest first. */
export function useGrids(): RunningGrid[] {
  const [positions, orders] = [usePositions(), useOrders()];
  const magic = useMarket().limits?.server_limits.magic;
  return useMemo(() => {
    // Orders are read less often: one that has filled is still listed beside the position that took its ticket.
    const filled = new Map(positions?.map(({ ticket, volume }) => [ticket, volume]));
    const waiting = orders?.filter(({ ticket, volume }) => filled.get(ticket) !== volume);
    return groupGrids(positions ?? [], waiting ?? [], magic);
  }, [positions, orders, magic]);
}

/** Those of the chart's symbol. */
export function useChartGrids(): RunningGrid[] {
  const { brokerSymbol } = useMarket();
  const grids = useGrids();
  return useMemo(() => grids.filter(({ symbol }) => symbol === brokerSymbol), [grids, brokerSymbol]);
}

export const useGridCount = (): number => useGrids().length;
