import { axisClipId, type ChartGeometry } from "../../chart/geometry.ts";
import { drawingColor } from "../palette.ts";
import { aiSourceText } from "../record.ts";
import { at } from "./figure.tsx";
import { GRIP_RADIUS, gripPen, INK, letterAttributes, lettering, PENS, penAttributes } from "./pens.ts";
import type { Built } from "./pictures.ts";
import { aiStars, levelSigns, STAR } from "./signs.ts";

interface MarksProps {
  built: readonly Built[];
  geo: ChartGeometry;
}

export function AiMarks({ built, geo, selected }: MarksProps & { selected: number | undefined }) {
  return aiStars(built, geo, selected).map(({ drawing, x, y }) => (
    <path
      key={drawing.id}
      className="dw-star"
      d={STAR}
      transform={at(x, y)}
      color={drawingColor(drawing.color)}
      data-drawing={drawing.id}
    >
      <title>{aiSourceText(drawing.source)}</title>
    </path>
  ));
}

/** Over all drawings, so that none can lie in their way. */
export const Grips = ({ drawing, picture, held }: Built & { held?: number | null }) => (
  <g color={drawingColor(drawing.color)} data-drawing={drawing.id}>
    {picture.grips?.map(({ x, y }, i) => (
      <circle
        // biome-ignore lint/suspicious/noArrayIndexKey: a grip is its point's index
        key={i}
        className="dw-grip"
        data-grip={i}
        data-held={i === held || undefined}
        cx={x}
        cy={y}
        r={GRIP_RADIUS}
        {...penAttributes(gripPen(i === held))}
      />
    ))}
  </g>
);

export function LevelTags({ built, geo, axisW }: MarksProps & { axisW: number }) {
  return levelSigns(built, geo).map(({ drawing, x, y, text, arrow }) => {
    const placed = { color: drawingColor(drawing.color), transform: at(x, y) };
    return arrow ? (
      <text key={drawing.id} textAnchor="end" {...placed} {...letterAttributes(lettering("ink", drawing))}>
        <tspan fill="currentColor">{arrow}</tspan>
        {text}
      </text>
    ) : (
      <g key={drawing.id} clipPath={`url(#${axisClipId(geo)})`}>
        <g className="dw-tag" {...placed}>
          <rect y={-10} width={axisW - 4} height={20} rx={4} {...penAttributes(PENS.plate(drawing))} />
          <text x={(axisW - 4) / 2} fill={INK}>
            {text}
          </text>
        </g>
      </g>
    );
  });
}
