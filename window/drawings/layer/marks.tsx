import { axisClipId, type ChartGeometry } from "../../chart/geometry.ts";
import { KINDS } from "../kinds/index.ts";
import { withinX, withinY } from "../kinds/parts/paths.ts";
import { drawingColor } from "../palette.ts";
import { aiSourceText, isAiDrawing } from "../record.ts";
import { at } from "./figure.tsx";
import { type Built, spotsOf } from "./pictures.ts";

const STAR = "M0-5L1.4-1.4 5 0 1.4 1.4 0 5-1.4 1.4-5 0-1.4-1.4Z";
const EDGE_ROW_PX = 14;

interface MarksProps {
  built: readonly Built[];
  geo: ChartGeometry;
}

/** A star over each drawing that an AI made. A set says whose it is on its card. */
export function AiMarks({ built, geo, selected }: MarksProps & { selected: number | undefined }) {
  return built.map(({ drawing }) => {
    if (!isAiDrawing(drawing) || drawing.set !== null || drawing.id === selected) return null;
    const [first] = spotsOf(drawing.points, geo);
    const { x, y } = KINDS[drawing.kind].anchor?.(first, geo) ?? first;
    if (!withinX(geo, x, 6) || !withinY(geo, y)) return null;
    return (
      <path
        key={drawing.id}
        className="dw-star"
        d={STAR}
        transform={at(x, y - 11)}
        color={drawingColor(drawing.color)}
        data-drawing={drawing.id}
      >
        <title>{aiSourceText(drawing.source)}</title>
      </path>
    );
  });
}

/** Over all drawings, so that none can lie in their way. */
export const Grips = ({ drawing, picture, held }: Built & { held?: number | null }) => (
  <g color={drawingColor(drawing.color)} data-drawing={drawing.id}>
    {picture.grips?.map(({ x, y }, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a grip is its point's index
      <circle key={i} className="dw-grip" data-grip={i} data-held={i === held || undefined} cx={x} cy={y} r={5.5} />
    ))}
  </g>
);

/** The prices of horizontal lines: on the axis, or at the edge of the plot that a set's line lies beyond. */
export function LevelTags({ built, geo, axisW }: MarksProps & { axisW: number }) {
  const rows = { above: 0, below: 0 };
  return built.map(({ drawing, picture: { level } }) => {
    if (!level) return null;
    const color = drawingColor(drawing.color);
    if (!level.beyond) {
      return (
        <g key={drawing.id} clipPath={`url(#${axisClipId(geo)})`}>
          <g className="dw-tag" color={color} transform={at(geo.plotW + 2, level.y)}>
            <rect y={-10} width={axisW - 4} height={20} rx={4} />
            <text x={(axisW - 4) / 2}>{level.price}</text>
          </g>
        </g>
      );
    }
    const row = rows[level.beyond]++ * EDGE_ROW_PX;
    const above = level.beyond === "above";
    const y = above ? geo.top + 36 + row : geo.top + geo.plotH - 6 - row;
    return (
      <text key={drawing.id} className="dw-ink" color={color} transform={at(geo.plotW - 6, y)} textAnchor="end">
        <tspan fill="currentColor">{above ? "▲" : "▼"}</tspan> {[drawing.text, level.price].filter(Boolean).join(" ")}
      </text>
    );
  });
}
