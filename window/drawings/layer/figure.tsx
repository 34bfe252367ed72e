import { memo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { PathLook, Picture } from "../kinds/parts/picture.ts";
import { drawingColor } from "../palette.ts";

/** Thin things are pressed along a wide, unseen band. */
const BANDED: ReadonlySet<PathLook> = new Set(["line", "tip", "guide"]);

interface FigureProps {
  picture: Picture;
  look: Pick<ChartDrawing, "color" | "width" | "style"> & Partial<Pick<ChartDrawing, "id" | "kind" | "dim">>;
  selected?: boolean;
  locked?: boolean;
}

/** Paints a picture, and decides nothing. */
export const Figure = memo(function Figure({ picture, look, selected = false, locked = false }: FigureProps) {
  const { paths, labels } = picture;
  const band = paths.map((path) => (BANDED.has(path.look) ? path.d : "")).join("");
  return (
    <g
      className={`dw dw-width-${look.width} dw-style-${look.style}`}
      color={drawingColor(look.color)}
      data-drawing={look.id}
      data-kind={look.kind}
      data-dim={look.dim || undefined}
      data-selected={selected || undefined}
      data-locked={locked || undefined}
    >
      {paths.map((path, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a picture's parts have no state and no names
        <path key={i} className={`dw-${path.look}`} d={path.d} color={path.color} />
      ))}
      {band && <path className="dw-grab" d={band} />}
      {labels?.map(({ x, y, text, anchor, look = "label", color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: as above
        <text key={i} className={`dw-${look}`} x={Math.round(x)} y={Math.round(y)} textAnchor={anchor} color={color}>
          {text}
        </text>
      ))}
    </g>
  );
});

/** On whole pixels, where small things are sharp. */
export const at = (x: number, y: number): string => `translate(${Math.round(x)} ${Math.round(y)})`;
