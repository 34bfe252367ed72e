/*
 * Paints a set of drawings straight onto a canvas, from the same pictures, pens and sign places
 * that the SVG uses. Drawings are first built for one geometry, which drops those out of sight.
 * Inside a clip to the plot come the figures, then the stars, then the selected drawing's grips,
 * so later ones cover earlier ones. Tags and arrows follow once the clip is over. All of it goes
 * through `trace` and `write`, which share one context and so set what they need on each call.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Easel } from "../../base/chart/layer.ts";
import { clipped } from "../../base/chart/paint/pixels.ts";
import type { Label } from "../kinds/parts/picture.ts";
import { drawingColor } from "../palette.ts";
import { isLocked } from "../prefs.ts";
import type { DrawingLook } from "./drawn.tsx";
import { GRIP_RADIUS, gripPen, HALO_PX, type Lettering, lettering, PENS, type Pen, SURFACE } from "./pens.ts";
import { type Built, buildAll, pictureMaker } from "./pictures.ts";
import { aiStars, levelArrows, levelTags, STAR } from "./signs.ts";

const ALIGN = { start: "left", middle: "center", end: "right" } as const;
const SOLID: number[] = [];

/**
 * A pen's own colour wins over `own`, as with a plate's surface fill. Alpha is set anew for fill
 * and stroke because the context keeps the last value, and a dash is cleared after use so that the
 * next solid line isn't broken.
 */
function trace({ ctx, color }: Easel, path: Path2D, { fill, stroke }: Pen, own: string): void {
  if (fill) {
    ctx.globalAlpha = fill.alpha ?? 1;
    ctx.fillStyle = color(fill.color ?? own);
    ctx.fill(path);
  }
  if (!stroke) return;
  ctx.globalAlpha = stroke.alpha ?? 1;
  ctx.strokeStyle = color(stroke.color ?? own);
  ctx.lineWidth = stroke.width;
  if (stroke.dash) ctx.setLineDash(stroke.dash);
  ctx.stroke(path);
  if (stroke.dash) ctx.setLineDash(SOLID);
}

/**
 * The halo is stroked before the letters are filled, or it would cover their edges. It is always
 * opaque, so alpha is set again for the fill.
 */
function write({ ctx, color, font }: Easel, label: Label, letters: Lettering, own: string): void {
  const [x, y] = [Math.round(label.x), Math.round(label.y)];
  ctx.font = `${letters.weight} ${letters.size}px ${font}`;
  ctx.textAlign = ALIGN[label.anchor ?? "start"];
  ctx.textBaseline = letters.centred ? "middle" : "alphabetic";
  if (letters.halo) {
    ctx.globalAlpha = 1;
    ctx.strokeStyle = color(SURFACE);
    ctx.lineWidth = HALO_PX;
    ctx.strokeText(label.text, x, y);
  }
  ctx.globalAlpha = letters.alpha ?? 1;
  ctx.fillStyle = color(letters.color ?? own);
  ctx.fillText(label.text, x, y);
}

function paintFigure(easel: Easel, { drawing, picture }: Built, selected: boolean): void {
  const own = drawingColor(drawing.color);
  const manner = { width: drawing.width, style: drawing.style, dim: drawing.dim, selected };
  for (const { look, d, color = own } of picture.paths) trace(easel, new Path2D(d), PENS[look](manner), color);
  for (const label of picture.labels ?? []) write(easel, label, lettering(label.look, drawing), label.color ?? own);
}

function shape(add: (path: Path2D) => void): Path2D {
  const path = new Path2D();
  add(path);
  return path;
}

/**
 * What `Drawn` shows, on the chart's own canvas. While the chart moves nothing can be touched, and styling and laying out
 * elements anew in every frame would cost more than all the rest of it.
 */
export function paintMoving(
  easel: Easel,
  geo: ChartGeometry,
  drawings: readonly ChartDrawing[],
  { aiMarks, fibColors }: DrawingLook,
  selected?: number,
): void {
  const { ctx, ratio, axisW } = easel;
  const built = buildAll(drawings, pictureMaker(geo, fibColors));
  // Round caps lengthen each dash by the line's width: the pattern 1, 5 at width 2 paints marks 3
  // long with gaps of 3.
  ctx.lineCap = "round";
  ctx.lineJoin = "round";

  const sign = new Path2D(STAR);
  clipped(ctx, { plotW: geo.plotW, ratio }, 0, geo.top + geo.plotH, () => {
    for (const one of built) paintFigure(easel, one, one.drawing.id === selected);
    for (const { drawing, x, y } of aiMarks ? aiStars(built, geo, selected) : []) {
      const star = shape((path) => path.addPath(sign, { e: Math.round(x), f: Math.round(y) }));
      // The surface-coloured outline goes first and the fill covers its inner half, which leaves a
      // rim of 1.5 around the star.
      trace(easel, star, { stroke: { width: HALO_PX } }, SURFACE);
      trace(easel, star, { fill: {} }, drawingColor(drawing.color));
    }
    for (const { drawing, picture } of built) {
      if (drawing.id !== selected || isLocked(drawing)) continue;
      for (const { x, y } of picture.grips ?? []) {
        const grip = shape((path) => path.arc(x, y, GRIP_RADIUS, 0, 2 * Math.PI));
        // Grips are always painted hollow here, as none is held by the keyboard's choice while
        // this canvas stands in.
        trace(easel, grip, gripPen(false), drawingColor(drawing.color));
      }
    }
  });

  for (const tag of levelTags(built, geo, axisW)) paintFigure(easel, tag, false);
  for (const { drawing, x, y, text, arrow } of levelArrows(built, geo)) {
    const own = drawingColor(drawing.color);
    write(easel, { x, y, text, anchor: "end" }, lettering("ink", drawing), own);
    // The arrow ends where the text begins: with x at 100 and a text 40 wide, its right edge is at
    // 60. The measuring relies on the font that `write` has just set. Passing the width alone
    // leaves out `dim`, so the arrow stays opaque.
    const before = { x: x - ctx.measureText(text).width, y, text: arrow, anchor: "end" } as const;
    write(easel, before, lettering(undefined, { width: drawing.width }), own);
  }
}
