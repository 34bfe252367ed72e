import { useEffect, useRef } from "react";
import { useApp } from "../../base/app-context.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useLayer } from "../../base/widgets/layers.ts";
import { GridCard } from "../../grids/grid-card.tsx";
import { gridSlipTitle } from "../../grids/grid-kinds.ts";
import { GridOverlay } from "../../grids/grid-overlay.tsx";
import { useSlip } from "../../slip/open-slip.ts";
import { useMarket } from "../context.tsx";
import { dropGridPlan, gridPlan, useHasGridPlan, usePlannedGrid } from "./plan.ts";
import { useChartGrids } from "./use-grids.ts";

function Overlay({ geo, axisW }: { geo: ChartGeometry; axisW: number }) {
  return <GridOverlay {...{ geo, axisW }} {...usePlannedGrid()} groups={useChartGrids()} onPlan={gridPlan.set} />;
}

const NO_GRIDS: ChartLayer = { id: "grids" };
const GRIDS: ChartLayer = { id: "grids", shapes: (geo, axisW) => <Overlay geo={geo} axisW={axisW} /> };

export function useGridLayer(): ChartLayer {
  const [planned, running] = [useHasGridPlan(), useChartGrids()];
  return planned || running.length > 0 ? GRIDS : NO_GRIDS;
}

export function PlannedGridCard() {
  const { symbol, digits, limits } = useMarket();
  const { currency, active, draftOrder } = useApp();
  const openSlip = useSlip();
  const { plan, view, quote } = usePlannedGrid();
  const card = useRef<HTMLElement>(null);
  const shown = plan !== undefined;
  useLayer("beside", card, dropGridPlan, shown);
  useEffect(() => {
    if (!shown) return;
    // The card gets the focus, and gives it back when it closes.
    const opener = document.activeElement;
    card.current?.focus();
    return () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus();
    };
  }, [shown]);
  if (!plan) return null;

  const review = () => {
    if (!view) return;
    const args = { account: active?.key, ...view.input };
    const onDone = (executed: boolean) => executed && dropGridPlan();
    openSlip({ title: gridSlipTitle(plan, symbol), tool: "preview_grid", args, digits, onDone });
  };
  return (
    <GridCard
      ref={card}
      {...{ symbol, plan, view, quote, currency }}
      entriesLeft={limits?.assistant_entries_left}
      onPlan={gridPlan.set}
      onClose={dropGridPlan}
      onReview={review}
      onMore={() => draftOrder({ symbol, grid: plan })}
    />
  );
}
