/*
 * Puts the price levels of the team's plans on a chart and makes them lead to their case.
 * `usePlanLayer` takes the lines for a symbol from the team board and passes them to
 * `usePlanLinesLayer`, which also accepts ready lines from elsewhere. That hook gives a
 * `ChartLayer` of two parts drawn from the same list: a painting of the lines, and `Handles` with
 * the labels and buttons on top.
 */
import { useMemo } from "react";
import { useApp } from "../base/app-context.ts";
import type { ChartLayer } from "../base/chart/layer.ts";
import { HitLine } from "../base/chart/lines/line-slider.tsx";
import { PlotButton } from "../base/chart/lines/plot-button.tsx";
import { inPlot, priceLinesPainting } from "../base/chart/lines/price-lines.ts";
import { useChart } from "../base/chart/use-chart.ts";
import { formatNumber } from "../base/format.ts";
import { type PlanLine, teamPlanLines } from "./plan-lines.ts";
import { selectedCase } from "./selection.ts";
import { useTeamBoard } from "./use-team-board.ts";
import "./plan-layer.css";

interface HandlesProps {
  lines: readonly PlanLine[];
  onOpen: (caseId: number) => void;
}

/** Each level with its label; a click leads to its case. */
function Handles({ lines, onOpen }: HandlesProps) {
  // Reads just the scale and the plot's width from the scene, the parts on which the positions
  // below depend.
  const { scene } = useChart();
  const scale = scene.usePart((now) => now.scale);
  const plotW = scene.usePart((now) => now.layout.plotW);
  return (
    <g className="chart-lines">
      {lines.map(({ id, caseId, price, label, tip, dim }) => {
        const y = scale.y(price);
        // A level outside the visible price range gets no button or label until scrolling or
        // scaling brings it back.
        if (!inPlot(scale, y)) return null;
        const name = `${label} ${formatNumber(price, scale.digits)}`;
        return (
          <PlotButton
            key={id}
            className={dim ? "line-team line-dim" : "line-team"}
            name={name}
            tip={`${name}. ${tip}`}
            onPress={() => onOpen(caseId)}
          >
            <HitLine y={y} to={plotW} width={9} />
            <text className="line-text" x={8} y={Math.round(y) - 5}>
              {label}
            </text>
          </PlotButton>
        );
      })}
    </g>
  );
}

export function usePlanLinesLayer(
  lines: readonly PlanLine[],
  tagColor: string,
  onOpen: HandlesProps["onOpen"],
): ChartLayer {
  // Memoized, so the painting stays the same object until the lines or the tag colour change.
  // Callers should therefore pass a stable `lines` array.
  const painting = useMemo(() => {
    const pen = { color: "var(--accent)", tagColor, dash: [1, 3] };
    // Levels of a plan that isn't approved are drawn at 0.55 opacity, the others at full strength.
    const shown = lines.map(({ price, dim }) => ({ ...pen, price, alpha: dim ? 0.55 : 1 }));
    return priceLinesPainting("alerts", () => shown);
  }, [lines, tagColor]);
  // With no lines `handles` is false, so no empty group is rendered.
  return { id: "team", painting, handles: lines.length > 0 && <Handles {...{ lines, onOpen }} /> };
}

/** The levels that the AI team plans for the symbol. */
export function usePlanLayer(symbol: string | undefined, tagColor: string): ChartLayer {
  const { go } = useApp();
  const board = useTeamBoard();
  // Keeps the same array while board and symbol are unchanged, on which the memo in
  // `usePlanLinesLayer` relies.
  const lines = useMemo(() => teamPlanLines(board, symbol ?? ""), [board, symbol]);
  return usePlanLinesLayer(lines, tagColor, (caseId) => {
    // The case is selected before the switch, so the team screen finds it chosen when it appears.
    selectedCase.set(caseId);
    go("tim");
  });
}
