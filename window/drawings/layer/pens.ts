/*
 * Maps the look of a path or label, with the drawing's width, style, dimming and selection, to
 * plain records of colour, opacity and size. The canvas painter reads those records directly,
 * while `penAttributes` and `letterAttributes` turn them into SVG attributes. A change to a record
 * therefore reaches both.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { Label, PathLook } from "../kinds/parts/picture.ts";

/* How the parts of a picture look, for the SVG of a chart at rest and for the canvas of one that moves. */

export const SURFACE = "var(--surface)";
const INK = "var(--ink)";
export const HALO_PX = 3;

interface Manner extends Pick<ChartDrawing, "width" | "style">, Partial<Pick<ChartDrawing, "dim">> {
  selected?: boolean;
}

/** Without a colour of its own, in the drawing's. */
interface Paint {
  color?: string;
  alpha?: number;
}

/**
 * A missing part isn't painted, but an empty `fill: {}` is: it fills in the drawing's own colour
 * at full opacity.
 */
export interface Pen {
  fill?: Paint;
  stroke?: Paint & { width: number; dash?: readonly number[] };
}

/** By a drawing's style. */
const DASHES = [undefined, [7, 5], [1, 5]];

const strokeWidth = ({ width, selected }: Manner) => width + (selected ? 1 : 0);
const outline = ({ selected }: Manner) => ({ width: selected ? 2 : 1 });

export const PENS: Record<PathLook, (manner: Manner) => Pen> = {
  line: (manner) => ({ stroke: { width: strokeWidth(manner), dash: DASHES[manner.style] } }),
  tip: (manner) => ({ stroke: { width: strokeWidth(manner) } }),
  guide: () => ({ stroke: { width: 1, dash: [4, 4], alpha: 0.7 } }),
  hairline: () => ({ stroke: { width: 1 } }),
  // Selection shows as more opacity, not more width: at width 2 the stroke is 14 wide either way.
  highlight: ({ width, selected }) => ({ stroke: { width: 7 * width, alpha: selected ? 0.45 : 0.3 } }),
  // The outline is a little thinner than a line of the same drawing: width 2 gives 1.25, or 2.25
  // when selected. Dimming weakens both fill and outline.
  area: (manner) => ({
    fill: { alpha: manner.dim ? 0.05 : 0.13 },
    stroke: { width: strokeWidth(manner) - 0.75, dash: DASHES[manner.style], alpha: manner.dim ? 0.4 : 1 },
  }),
  band: () => ({ fill: { alpha: 0.09 } }),
  "level-band": () => ({ fill: { alpha: 0.14 } }),
  outcome: (manner) => ({ fill: { alpha: 0.16 }, stroke: outline(manner) }),
  entry: () => ({ stroke: { width: 1, color: INK } }),
  dot: () => ({ fill: {} }),
  plate: (manner) => ({ fill: { color: SURFACE }, stroke: outline(manner) }),
  // Unselected, it is an empty pen, so nothing is painted.
  ring: ({ selected }) => (selected ? { stroke: { width: 1, dash: [3, 3] } } : {}),
};

export const GRIP_RADIUS = 5.5;

/**
 * A held grip is filled with the drawing's colour; the others show the surface inside a coloured
 * rim.
 */
export const gripPen = (held: boolean): Pen => ({ fill: held ? {} : { color: SURFACE }, stroke: { width: 2 } });

export interface Lettering extends Paint {
  size: number;
  weight: number;
  halo: boolean;
  /** It stands around its height, not on it. */
  centred: boolean;
}

/**
 * Plates get no halo, since the letters already stand on a surface of their own. Dimming touches
 * only labels without a look. Only a glyph grows with the drawing: width 2 gives size 22, where
 * all other letters stay at 11.
 */
export function lettering(look: Label["look"], { width, dim }: Pick<Manner, "width" | "dim">): Lettering {
  const onPlate = look === "plain" || look === "tag";
  return {
    color: look === "ink" || onPlate ? INK : undefined,
    alpha: dim && !look ? 0.55 : undefined,
    size: look === "glyph" ? 14 + 4 * width : 11,
    weight: look === "tag" ? 400 : 600,
    halo: !onPlate,
    centred: look === "glyph",
  };
}

/**
 * A part the pen lacks gives undefined, which React leaves out as an attribute. A dash of 7 and 5
 * becomes "7 5".
 */
export const penAttributes = ({ fill, stroke }: Pen) => ({
  fill: fill && (fill.color ?? "currentColor"),
  fillOpacity: fill?.alpha,
  stroke: stroke && (stroke.color ?? "currentColor"),
  strokeOpacity: stroke?.alpha,
  strokeWidth: stroke?.width,
  strokeDasharray: stroke?.dash?.join(" "),
});

/**
 * The stroke width is given even without a halo; with no stroke colour it has no effect.
 */
export const letterAttributes = ({ color = "currentColor", alpha, size, weight, halo, centred }: Lettering) => ({
  fill: color,
  fillOpacity: alpha,
  fontSize: size,
  fontWeight: weight,
  stroke: halo ? SURFACE : undefined,
  strokeWidth: HALO_PX,
  dominantBaseline: centred ? ("central" as const) : undefined,
});
