import { useMemo } from "react";
import { groupGrids } from "../../../core/risk/bundles/group-grids.ts";
import type { RunningGrid } from "../../grids/running-grid.ts";
import { useMarket, useOrders, usePositions } from "../context.tsx";
import { onChartClock, useChartClock } from "../settings/chart-clock.ts";

/** Those that run on the account, the latest first. Each is named by its time on the charts' clock. */
export function useGrids(): RunningGrid[] {
  const [positions, orders] = [usePositions(), useOrders()];
  const magic = useMarket().limits?.server_limits.magic;
  const clock = useChartClock();
  return useMemo(() => {
    // Orders are read less often: one that has filled is still listed beside the position that took its ticket.
    const filled = new Map(positions?.map(({ ticket, volume }) => [ticket, volume]));
    const waiting = orders?.filter(({ ticket, volume }) => filled.get(ticket) !== volume);
    const grids = groupGrids(positions ?? [], waiting ?? [], magic);
    return grids.map((grid) => ({ ...grid, started: onChartClock(grid.started, clock) }));
  }, [positions, orders, magic, clock]);
}

/** Those of the chart's symbol. */
export function useChartGrids(): RunningGrid[] {
  const { brokerSymbol } = useMarket();
  const grids = useGrids();
  return useMemo(() => grids.filter(({ symbol }) => symbol === brokerSymbol), [grids, brokerSymbol]);
}

export const useGridCount = (): number => useGrids().length;
