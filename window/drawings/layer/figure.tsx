import { memo } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { PathLook, Picture } from "../kinds/parts/picture.ts";
import { drawingColor } from "../palette.ts";
import { letterAttributes, lettering, PENS, penAttributes } from "./pens.ts";

/** Lines are pressed along a wide, unseen band, and so are the edges of a box: a low one is little more than a line. */
const BANDED: ReadonlySet<PathLook> = new Set(["line", "tip", "guide", "area", "outcome"]);

interface FigureProps {
  picture: Picture;
  look: Pick<ChartDrawing, "color" | "width" | "style"> & Partial<Pick<ChartDrawing, "id" | "kind" | "dim">>;
  selected?: boolean;
  locked?: boolean;
}

/** Paints a picture, and decides nothing. */
export const Figure = memo(function Figure({ picture, look, selected = false, locked = false }: FigureProps) {
  const { paths, labels } = picture;
  const manner = { width: look.width, style: look.style, dim: look.dim, selected };
  const band = paths.map((path) => (BANDED.has(path.look) ? path.d : "")).join("");
  return (
    <g
      className="dw"
      color={drawingColor(look.color)}
      data-drawing={look.id}
      data-kind={look.kind}
      data-selected={selected || undefined}
      data-locked={locked || undefined}
    >
      {paths.map((path, i) => (
        <path
          // biome-ignore lint/suspicious/noArrayIndexKey: a picture's parts have no state and no names
          key={i}
          className={`dw-${path.look}`}
          d={path.d}
          color={path.color}
          {...penAttributes(PENS[path.look](manner))}
        />
      ))}
      {band && <path className="dw-grab" d={band} />}
      {labels?.map(({ x, y, text, anchor, look, color }, i) => (
        <text
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          key={i}
          {...letterAttributes(lettering(look, manner))}
          x={Math.round(x)}
          y={Math.round(y)}
          textAnchor={anchor}
          color={color}
        >
          {text}
        </text>
      ))}
    </g>
  );
});

/** On whole pixels, where small things are sharp. */
export const at = (x: number, y: number): string => `translate(${Math.round(x)} ${Math.round(y)})`;
