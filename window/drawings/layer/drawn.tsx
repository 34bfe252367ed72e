import { memo, useMemo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { type ChartGeometry, labelsClipId } from "../../base/chart/geometry.ts";
import { isLocked } from "../prefs.ts";
import { Figure } from "./figure.tsx";
import { OverLayers } from "./grips-layer.tsx";
import { AiMarks, Grips, LevelSigns } from "./marks.tsx";
import { buildAll, pictureMaker } from "./pictures.ts";
import "./layer.css";

/** The chart's settings that bear on drawings. */
export interface DrawingLook {
  aiMarks: boolean;
  fibColors: boolean;
}

interface DrawnProps extends DrawingLook {
  geo: ChartGeometry;
  axisW: number;
  /** The topmost last. */
  drawings: readonly ChartDrawing[];
  selected?: number;
  /** The point of the selected drawing that the keys move. */
  grip?: number | null;
  lockAll?: boolean;
}

/** Drawings over a chart. While the chart stands still, only a record that changed is built and rendered anew. */
export const Drawn = memo(function Drawn(props: DrawnProps) {
  const { geo, axisW, drawings, selected, grip, lockAll = false, aiMarks, fibColors } = props;
  const pictureOf = useMemo(() => pictureMaker(geo, fibColors), [geo, fibColors]);
  const built = buildAll(drawings, pictureOf);
  const gripped = built.find(({ drawing }) => drawing.id === selected && !isLocked(drawing, lockAll));
  const size = { width: geo.plotW, height: geo.top + geo.plotH };
  return (
    <g className="drawn">
      {/* A picture of their own: it ends with the plot, and the browser keeps it while something moves over it. */}
      <foreignObject {...size}>
        <svg {...size} role="presentation">
          <g clipPath={`url(#${labelsClipId(geo)})`}>
            {built.map(({ drawing, picture }) => (
              <Figure
                key={drawing.id}
                picture={picture}
                look={drawing}
                selected={drawing.id === selected}
                locked={isLocked(drawing, lockAll)}
              />
            ))}
          </g>
          {aiMarks && <AiMarks built={built} geo={geo} selected={selected} />}
          {gripped && (
            <OverLayers geo={geo}>
              <Grips {...gripped} held={grip} />
            </OverLayers>
          )}
        </svg>
      </foreignObject>
      <LevelSigns built={built} geo={geo} axisW={axisW} />
    </g>
  );
});
