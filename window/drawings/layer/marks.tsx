/*
 * Renders the signs that belong to built drawings as SVG: stars that carry an AI's source text as
 * their title, the round grips of one drawing, and the tags and arrows of levels. Places come from
 * signs.ts and looks from pens.ts, which the canvas painter also uses, so a chart looks the same
 * at rest and in motion. Grips and arrow texts set `color` to the drawing's own, and a pen without
 * a colour picks that up through currentColor.
 */
import { axisClipId, type ChartGeometry } from "../../base/chart/geometry.ts";
import { drawingColor } from "../palette.ts";
import { aiSourceText } from "../record.ts";
import { at, Figure } from "./figure.tsx";
import { GRIP_RADIUS, gripPen, letterAttributes, lettering, penAttributes } from "./pens.ts";
import type { Built } from "./pictures.ts";
import { aiStars, levelArrows, levelTags, STAR } from "./signs.ts";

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

/**
 * Only the tags sit inside the axis clip; the arrows are drawn outside that group. An arrow's text
 * is in ink and just its tspan takes the drawing's colour. Since the anchor is the end, x is the
 * right edge of both together, and a longer text pushes the arrow left.
 */
export const LevelSigns = ({ built, geo, axisW }: MarksProps & { axisW: number }) => (
  <>
    <g clipPath={`url(#${axisClipId(geo)})`}>
      {levelTags(built, geo, axisW).map(({ drawing: { id, color, width, style }, picture }) => (
        <Figure key={id} picture={picture} look={{ color, width, style }} />
      ))}
    </g>
    {levelArrows(built, geo).map(({ drawing, x, y, text, arrow }) => (
      <text
        key={drawing.id}
        textAnchor="end"
        color={drawingColor(drawing.color)}
        transform={at(x, y)}
        {...letterAttributes(lettering("ink", drawing))}
      >
        <tspan fill="currentColor">{arrow}</tspan>
        {text}
      </text>
    ))}
  </>
);
