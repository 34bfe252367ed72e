/*
 * Starts and ends the placing of a grid. Two states tell how far that is: the editor's tool, while
 * the grid is still to be dragged, and the stored plan, once it has prices.
 */
import type { MouseEvent } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { gridDefaults } from "../../grids/grid-plan.ts";
import { useMarket } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { dropGridPlan, gridQuoteNow, setGridPlan, useHasGridPlan } from "./plan.ts";

/** Takes up the grid tool. A key has no pointer to drag with: it gets a grid below the price, to be moved by keys. */
export function useNewGrid(): (click: MouseEvent) => void {
  const market = useMarket();
  const editor = useDrawingEditor();
  return ({ detail: clicks }) => {
    // A click made by a key has a count of 0. Without a live quote there are no prices to plan
    // with, so a key then takes up the tool as a pointer does.
    const quote = clicks === 0 ? gridQuoteNow(market) : undefined;
    if (quote) setGridPlan(gridDefaults(quote));
    else dropGridPlan();
    editor.pick(quote ? null : "grid");
  };
}

export function GridButton() {
  const { facts } = useMarket();
  const editor = useDrawingEditor();
  const begin = useNewGrid();
  // Both look pressed, but a click ends just the tool in hand. With a plan on the chart it starts
  // a new grid.
  const [inHand, planned] = [editor.tool.use() === "grid", useHasGridPlan()];
  const end = () => {
    dropGridPlan();
    editor.pick(null);
  };
  return (
    <Tip text={t("Grid order: tarik di chart dari harga order pertama ke order terakhir")}>
      <Button
        kind="quiet"
        aria-label={t("Grid")}
        aria-pressed={inHand || planned}
        disabled={!facts}
        onClick={inHand ? end : begin}
      >
        <Icon name="grid" size={18} />
        {t("Grid")}
      </Button>
    </Tip>
  );
}
