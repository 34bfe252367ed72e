import { type ReactNode, useMemo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../chart/geometry.ts";
import { isLocked } from "../prefs.ts";
import { Figure } from "./figure.tsx";
import { AiMarks, LevelTags } from "./marks.tsx";
import { type Built, pictureMaker, stackLabels } from "./pictures.ts";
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
  /** The one that is being moved; it lies on top meanwhile. */
  moving?: number;
  lockAll?: boolean;
  /** Lies over the drawings, within the plot. */
  children?: ReactNode;
}

/** Drawings over a chart. While the chart stands still, only a record that changed is built and rendered anew. */
export function Drawn(props: DrawnProps) {
  const { geo, axisW, drawings, selected, moving, lockAll = false, aiMarks, fibColors, children } = props;
  const pictureOf = useMemo(() => pictureMaker(geo, fibColors), [geo, fibColors]);
  const built = stackLabels(
    drawings.flatMap((drawing) => {
      const picture = pictureOf(drawing);
      return picture ? { drawing, picture } : [];
    }),
  );
  const figure = ({ drawing, picture }: Built) => (
    <Figure
      key={drawing.id}
      picture={picture}
      look={drawing}
      selected={drawing.id === selected}
      locked={isLocked(drawing, lockAll)}
    />
  );
  const size = { width: geo.plotW, height: geo.top + geo.plotH };
  return (
    <g className="drawn">
      {/* A picture of their own, which the browser keeps while something is moved or drawn over it. */}
      <foreignObject {...size}>
        <svg {...size} role="presentation">
          {built.filter(({ drawing }) => drawing.id !== moving).map(figure)}
          {aiMarks && <AiMarks built={built} geo={geo} selected={selected} />}
        </svg>
      </foreignObject>
      <g clipPath={`url(#${geo.clipId})`}>
        {built.filter(({ drawing }) => drawing.id === moving).map(figure)}
        {children}
      </g>
      <LevelTags built={built} geo={geo} axisW={axisW} />
    </g>
  );
}
