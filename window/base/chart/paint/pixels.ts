/*
 * An edge is crisp only where it lies between two pixels of the device. All of these take and give layout pixels;
 * `ratio` says how many of the device's go on one.
 */

export type Canvas = CanvasRenderingContext2D;

export const isFiniteNumber = (value: number | null | undefined): value is number => Number.isFinite(value);

export const snap = (v: number, ratio: number): number => Math.round(v * ratio) / ratio;

const deviceWidth = (width: number, ratio: number): number => Math.max(1, Math.floor(width * ratio + 0.25));

/** The width nearest to the wanted one that fills whole pixels of the device. */
export const crispWidth = (ratio: number, width = 1): number => deviceWidth(width, ratio) / ratio;

/** Where the middle of a line of `crispWidth` must lie to cover the pixel at v. */
export function halfPixel(v: number, ratio = 1, width = 1): number {
  const wide = deviceWidth(width, ratio);
  return (Math.round(v * ratio) - Math.floor((wide - deviceWidth(1, ratio)) / 2) + wide / 2) / ratio;
}

/** The widest body up to `most` that stands out as far on one side of its wick as on the other. */
export function centredWidth(most: number, ratio: number): number {
  const wick = deviceWidth(1, ratio);
  return (wick + 2 * Math.max(0, Math.floor((most * ratio - wick) / 2))) / ratio;
}

/** Near 62 % of the slot, rather more than less, and always with a gap to the next body. */
export const candleBodyWidth = (slot: number, ratio = 1): number =>
  centredWidth(Math.min(11, slot * 0.62 + 0.7 / ratio, slot - 1.01 / ratio), ratio);

/** With the context's stroke; its width is made crisp first. */
export function strokeHLine(ctx: Canvas, x1: number, x2: number, y: number, ratio = 1, width = 1): void {
  const at = halfPixel(y, ratio, width);
  ctx.lineWidth = crispWidth(ratio, width);
  ctx.beginPath();
  ctx.moveTo(snap(x1, ratio), at);
  ctx.lineTo(snap(x2, ratio), at);
  ctx.stroke();
}

export function strokeVLine(ctx: Canvas, x: number, y1: number, y2: number, ratio: number): void {
  const at = halfPixel(x, ratio);
  ctx.lineWidth = crispWidth(ratio);
  ctx.beginPath();
  ctx.moveTo(at, snap(y1, ratio));
  ctx.lineTo(at, snap(y2, ratio));
  ctx.stroke();
}

/** Fills between two heights, whichever is the upper, and at least a line's worth. */
export function fillBetween(ctx: Canvas, left: number, width: number, y1: number, y2: number, ratio: number): void {
  const top = snap(Math.min(y1, y2), ratio);
  ctx.fillRect(left, top, width, Math.max(crispWidth(ratio), snap(Math.max(y1, y2), ratio) - top));
}

/** Takes the left edge and two heights, whichever is the upper. */
type Upright = (left: number, y1: number, y2: number) => void;

/**
 * Upright bars of one width, each at least a line high, in the context's fill colour. Those as thin as a line are one
 * stroke: without a graphics card a rectangle for each takes over three times as long.
 */
export function paintUprights(ctx: Canvas, ratio: number, width: number, each: (upright: Upright) => void): void {
  const hair = crispWidth(ratio);
  if (width > hair) {
    each((left, y1, y2) => fillBetween(ctx, left, width, y1, y2, ratio));
    return;
  }
  const pixel = 1 / ratio;
  ctx.strokeStyle = ctx.fillStyle;
  ctx.lineWidth = pixel;
  ctx.beginPath();
  each((left, y1, y2) => {
    const top = snap(Math.min(y1, y2), ratio);
    const bottom = Math.max(top + hair, snap(Math.max(y1, y2), ratio));
    for (let x = left + pixel / 2; x < left + hair; x += pixel) {
      ctx.moveTo(x, top);
      ctx.lineTo(x, bottom);
    }
  });
  ctx.stroke();
}

/** The left edge of a body of that width around the wick of the bar at x. */
export const bodyLeft = (x: number, width: number, ratio: number): number =>
  snap(x, ratio) - (width - crispWidth(ratio)) / 2;

export interface Pen {
  color: string;
  alpha?: number;
  dash?: readonly number[];
}

/** Paints with a colour, an opacity and a dash, and leaves the context opaque and solid. */
export function withPen(ctx: Canvas, ratio: number, { color, alpha = 1, dash }: Pen, paint: () => void): void {
  ctx.strokeStyle = color;
  ctx.fillStyle = color;
  ctx.globalAlpha = alpha;
  if (dash?.length) ctx.setLineDash(dash.map((length) => crispWidth(ratio, length)));
  paint();
  if (dash?.length) ctx.setLineDash([]);
  ctx.globalAlpha = 1;
}

/** Paints within the plot's width and two heights. Whatever it changes of the context is put back. */
export function clipped(
  ctx: Canvas,
  { plotW, ratio }: { plotW: number; ratio: number },
  top: number,
  bottom: number,
  paint: () => void,
): void {
  ctx.save();
  ctx.beginPath();
  // A clip that cuts through pixels needs a mask, and slows down all that is painted in it.
  ctx.rect(0, snap(top, ratio), snap(plotW, ratio), Math.max(0, snap(bottom, ratio) - snap(top, ratio)));
  ctx.clip();
  paint();
  ctx.restore();
}

/** Sets texts in a font and an alignment of their own, and puts the frame's back. */
export function withText(
  ctx: Canvas,
  font: string,
  align: CanvasTextAlign,
  baseline: CanvasTextBaseline,
  paint: () => void,
): void {
  const { textAlign, textBaseline } = ctx;
  ctx.font = font;
  ctx.textAlign = align;
  ctx.textBaseline = baseline;
  paint();
  ctx.textAlign = textAlign;
  ctx.textBaseline = textBaseline;
}

/** A text that can be read over whatever lies under it. */
export function fillHaloText(ctx: Canvas, text: string, x: number, y: number, color: string, halo: string): void {
  ctx.lineJoin = "round";
  ctx.lineWidth = 3;
  ctx.strokeStyle = halo;
  ctx.strokeText(text, x, y);
  ctx.fillStyle = color;
  ctx.fillText(text, x, y);
}
