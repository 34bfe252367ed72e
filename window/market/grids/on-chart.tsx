/*
 * Puts grids on the market chart: a layer that draws the planned and the running ones, and a card
 * to edit the plan. Both read the same stored plan and write it through the same setter, so a drag
 * on the chart and a change in the card stay in step. From the card the plan goes on to an order
 * slip or to the order screen.
 */
import { useEffect, useRef } from "react";
import { useApp } from "../../base/app-context.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { useLayer } from "../../base/widgets/layers.ts";
import { GridCard } from "../../grids/grid-card.tsx";
import { gridSlipTitle } from "../../grids/grid-kinds.ts";
import { GridOverlay } from "../../grids/grid-overlay.tsx";
import { useSlip } from "../../slip/open-slip.ts";
import { useMarket } from "../context.tsx";
import { dropGridPlan, planPlace, setGridPlan, unsentPlan, useHasGridPlan, usePlannedGrid } from "./plan.ts";
import { useChartGrids } from "./use-grids.ts";

function Overlay({ geo, axisW }: { geo: ChartGeometry; axisW: number }) {
  return <GridOverlay {...{ geo, axisW }} {...usePlannedGrid()} groups={useChartGrids()} onPlan={setGridPlan} />;
}

/**
 * These two layers are made once, outside the hook, so renders with the same answer return the
 * same object.
 */
const NO_GRIDS: ChartLayer = { id: "grids" };
const GRIDS: ChartLayer = { id: "grids", shapes: (geo, axisW) => <Overlay geo={geo} axisW={axisW} /> };

export function useGridLayer(): ChartLayer {
  const [planned, running] = [useHasGridPlan(), useChartGrids()];
  return planned || running.length > 0 ? GRIDS : NO_GRIDS;
}

export function PlannedGridCard() {
  const { symbol, digits } = useMarket();
  const { currency, active, connected, draftOrder } = useApp();
  const openSlip = useSlip();
  const { plan, view, quote } = usePlannedGrid();
  const card = useRef<HTMLElement>(null);
  const shown = plan !== undefined;
  // Asked for just while a card is shown and the app is connected.
  const { data: limits } = useTool("get_trade_limits", undefined, 5000, connected && shown);
  useLayer("beside", card, dropGridPlan, shown);
  // Becomes true once this component has rendered without a plan, so a plan that is already there
  // at mounting doesn't count as new.
  const isNew = useRef(false);
  useEffect(() => {
    if (!shown) isNew.current = true;
    // One that comes back with its account or symbol doesn't take it: the person may be typing elsewhere.
    if (!shown || !isNew.current) return;
    // The card gets the focus, and gives it back when it closes.
    const opener = document.activeElement;
    card.current?.focus();
    return () => {
      // Focus that lies on the body was lost with the card. If it is elsewhere, the person has
      // moved on and it stays there.
      if (document.activeElement === document.body && opener instanceof HTMLElement) opener.focus();
    };
  }, [shown]);
  if (!plan) return null;

  const review = () => {
    if (!view) return;
    const args = { account: active?.key, ...view.input };
    const planned = unsentPlan.slip(planPlace(active?.key, symbol));
    openSlip({ title: gridSlipTitle(plan, symbol), tool: "preview_grid", args, digits, ...planned });
  };
  const more = () => {
    // The order screen keeps it from here on: left here as well, it could be sent twice.
    dropGridPlan();
    draftOrder({ symbol, grid: plan });
  };
  return (
    <GridCard
      ref={card}
      {...{ symbol, plan, view, quote, currency }}
      entriesLeft={limits?.assistant_entries_left}
      onPlan={setGridPlan}
      onClose={dropGridPlan}
      onReview={review}
      onMore={more}
    />
  );
}
