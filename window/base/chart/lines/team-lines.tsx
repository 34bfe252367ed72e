/*
 * Makes a team's lines pressable, each with a wide invisible strip and its label as SVG text.
 * Scale and plot width are read from the scene here, so the shapes move along while the chart is
 * dragged.
 */
import { formatNumber } from "../../format.ts";
import type { ChartLine } from "../chart-line.ts";
import type { ChartView } from "../view/chart-view.ts";
import { HitLine } from "./line-slider.tsx";
import { PlotButton } from "./plot-button.tsx";
import { inPlot } from "./touchable.ts";

interface TeamLinesProps {
  view: ChartView;
  lines: readonly ChartLine[];
  digits: number;
  /**
   * Gets the second part of the line's id as a number: an id like "x:12:sl" would give 12. Without
   * it a press does nothing.
   */
  onTeamLine?: (caseId: number) => void;
}

/** The levels of a team's plans, each with its label; a click leads to its case. */
export function TeamLines({ view: { scene }, lines, digits, onTeamLine }: TeamLinesProps) {
  const scale = scene.usePart((now) => now.scale);
  const plotW = scene.usePart((now) => now.layout.plotW);
  return lines.map((line) => {
    const y = scale.y(line.price);
    // A line beyond the plot's top or bottom gets no shape, so it can't be reached by Tab either.
    if (!inPlot(scale, y)) return null;
    const name = `${line.label} ${formatNumber(line.price, digits)}`;
    return (
      <PlotButton
        key={line.id}
        className={line.dim ? "line-team line-dim" : "line-team"}
        name={name}
        tip={line.tip ? `${name}. ${line.tip}` : name}
        onPress={() => onTeamLine?.(Number(line.id.split(":")[1]))}
      >
        <HitLine y={y} to={plotW} width={9} />
        <text className="line-text" x={8} y={Math.round(y) - 5}>
          {line.label}
        </text>
      </PlotButton>
    );
  });
}
