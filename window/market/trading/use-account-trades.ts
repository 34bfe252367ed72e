import { useMemo } from "react";
import { useAccount, useApp } from "../../base/app-context.ts";
import { useOrders, usePositions } from "../context.tsx";
import { useGrids } from "../grids/use-grids.ts";
import { shownSettings } from "../settings/draft.ts";
import type { AccountTrades } from "./trade-lines.ts";

/** What the trade lines of every chart are made of, so that all of them tell the same of a trade. */
export function useAccountTrades(): AccountTrades {
  const { currency } = useApp();
  const positions = usePositions();
  const pending = useOrders();
  const grids = useGrids();
  const plUnit = shownSettings.usePart((settings) => settings.plUnit);
  const balance = useAccount().data?.balance;
  return useMemo(
    () => ({ positions, pending, grids, currency, plUnit, balance }),
    [positions, pending, grids, currency, plUnit, balance],
  );
}
