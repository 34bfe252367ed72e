import { type ReactNode, useMemo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../chart/geometry.ts";
import { isLocked } from "../prefs.ts";
import { Figure } from "./figure.tsx";
import { AiMarks, LevelTags } from "./marks.tsx";
import { pictureMaker, stackLabels } from "./pictures.ts";
import "./layer.css";

/** The chart's settings that bear on drawings. */
export interface DrawingLook {
  aiMarks: boolean;
  fibColors: boolean;
}

export interface DrawnProps extends DrawingLook {
  geo: ChartGeometry;
  axisW: number;
  /** The topmost last. */
  drawings: readonly ChartDrawing[];
  selected?: number;
  lockAll?: boolean;
  /** Lies over the drawings, within the plot. */
  children?: ReactNode;
}

/** Drawings over a chart. While the chart stands still, only a record that changed is built and rendered anew. */
export function Drawn({ geo, axisW, drawings, selected, lockAll = false, aiMarks, fibColors, children }: DrawnProps) {
  const pictureOf = useMemo(() => pictureMaker(geo, fibColors), [geo, fibColors]);
  const built = stackLabels(
    drawings.flatMap((drawing) => {
      const picture = pictureOf(drawing);
      return picture ? { drawing, picture } : [];
    }),
  );
  return (
    <g className="drawn">
      <g clipPath={`url(#${geo.clipId})`}>
        {built.map(({ drawing, picture }) => (
          <Figure
            key={drawing.id}
            picture={picture}
            look={drawing}
            selected={drawing.id === selected}
            locked={isLocked(drawing, lockAll)}
          />
        ))}
        {aiMarks && <AiMarks built={built} geo={geo} selected={selected} />}
        {children}
      </g>
      <LevelTags built={built} geo={geo} axisW={axisW} />
    </g>
  );
}
