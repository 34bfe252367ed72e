import { useDraw } from "../../drawings/layer/use-draw.tsx";
import { useMarket } from "../context.tsx";
import { planGridBetween } from "../grids/plan.ts";
import { useDrawingMenu } from "../menus/use-menus.ts";
import type { PlotProps } from "../plot/plot-props.ts";
import { shownSettings } from "../settings/draft.ts";
import { useDrawingEditor } from "./context.tsx";

export function useDrawProps(): PlotProps {
  const market = useMarket();
  const draw = useDraw(useDrawingEditor(), market.plan.id, {
    aiMarks: shownSettings.usePart(({ aiMarks }) => aiMarks),
    fibColors: shownSettings.usePart(({ fibColors }) => fibColors),
    onMenu: useDrawingMenu(),
    onGrid: (first, last) => planGridBetween(market, first, last),
  });
  return { draw };
}
