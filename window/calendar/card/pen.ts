/*
 * The drawing tools that the card's painters share. A `Pen` pairs a canvas context with a palette,
 * and colours are mostly given by their names in it, so the same calls serve both themes. The
 * tools set the styles they need on the context themselves, so callers needn't prepare them, but
 * they also leave them changed. Positions follow whatever transform is in force.
 */
import type { Importance } from "../../news/news.ts";
import { measureAt } from "./layout.ts";
import { BRAND_GRADIENT, type Colour, cardFont, type Palette, type Weight } from "./style.ts";

export interface Pen {
  context: CanvasRenderingContext2D;
  palette: Palette;
}

type Type = readonly [weight: Weight, size: number, colour: Colour];

interface TextPlace {
  align?: "right";
  baseline?: "middle";
  /** The greatest width; a wider text is set in smaller type. */
  within?: number;
}

/** Gives the width that it took. */
export function drawText(pen: Pen, text: string, x: number, y: number, type: Type, place: TextPlace = {}): number {
  const { context, palette } = pen;
  const [weight, size, colour] = type;
  const natural = measureAt(context, weight, size)(text);
  // A text of 500 within 400 is set at 0.8 of its size: 64 becomes 51.2. It is also drawn 0.8 × 64
  // × 0.2 = 10.24 lower, so that text hung from its top keeps its feet about where the full size
  // would have them.
  const shrink = place.within !== undefined && natural > place.within ? place.within / natural : 1;
  context.font = cardFont(weight, size * shrink);
  context.fillStyle = palette[colour];
  context.textAlign = place.align ?? "left";
  context.textBaseline = place.baseline ?? "top";
  context.fillText(text, x, y + 0.8 * size * (1 - shrink));
  // Callers set the next piece of text by this, so it must be the width after shrinking.
  return natural * shrink;
}

export function drawRule({ context, palette }: Pen, x1: number, x2: number, y: number, colour: Colour): void {
  context.fillStyle = palette[colour];
  context.fillRect(x1, y, x2 - x1, 2);
}

type Box = readonly [left: number, top: number, width: number, height: number, radius: number];

function roundRectPath({ context }: Pen, box: Box): void {
  context.beginPath();
  context.roundRect(...box);
}

function fillBox(pen: Pen, box: Box, fill: string | CanvasGradient): void {
  roundRectPath(pen, box);
  pen.context.fillStyle = fill;
  pen.context.fill();
}

/**
 * A stroke lies half outside its path. Callers who want the outer edge at a given place move the
 * box in by half the thickness, as the list's chip does with 1 for 2.
 */
export function outlineBox(pen: Pen, box: Box, colour: Colour, thickness: number): void {
  roundRectPath(pen, box);
  pen.context.strokeStyle = pen.palette[colour];
  pen.context.lineWidth = thickness;
  pen.context.stroke();
}

const LIT_BARS = { high: 3, moderate: 2, low: 1, none: 0 };

export function drawImpactBars(pen: Pen, importance: Importance, x: number, bottom: number, scale: number): void {
  // The palette has no colour for "none". Any would do there, since no bar is lit.
  const lit = pen.palette[importance === "none" ? "low" : importance];
  for (const [bar, height] of [18, 30, 42].entries()) {
    // Bars grow upwards from `bottom`. At scale 1 the three take 2 × 17 + 12 = 46 across, which is
    // `IMPACT_COLUMN`.
    const box: Box = [x + bar * 17 * scale, bottom - height * scale, 12 * scale, height * scale, 3 * scale];
    fillBox(pen, box, bar < LIT_BARS[importance] ? lit : pen.palette.line);
  }
}

export function drawCurrencyTag(pen: Pen, text: string, x: number, y: number, size: number): void {
  const height = Math.round(1.35 * size);
  const box: Box = [x, y, measureAt(pen.context, 800, size)(text) + 20, height, 7];
  // Filled before it is outlined, or the fill would cover the inner half of the line.
  fillBox(pen, box, pen.palette.surface);
  outlineBox(pen, box, "line", 2);
  drawText(pen, text, x + 10, y + height / 2 + 1, [800, size, "ink"], { baseline: "middle" });
}

export function brandGradient({ context }: Pen, ...line: [number, number, number, number]): CanvasGradient {
  const gradient = context.createLinearGradient(...line);
  // Spreads the colours evenly: three of them stand at 0, 0.5 and 1.
  for (const [stop, colour] of BRAND_GRADIENT.entries())
    gradient.addColorStop(stop / (BRAND_GRADIENT.length - 1), colour);
  return gradient;
}

/** The monogram of the window's icon, in that icon's units. */
export function drawBrandMark(pen: Pen, x: number, y: number, size: number): void {
  const { context } = pen;
  const side = 824;
  context.save();
  context.translate(x, y);
  context.scale(size / side, size / side);
  fillBox(pen, [0, 0, side, side, 186], brandGradient(pen, 0.05 * side, 0.95 * side, 0.95 * side, 0.05 * side));
  context.strokeStyle = "#ffffff";
  context.lineWidth = 62;
  context.lineCap = "round";
  context.lineJoin = "round";
  context.stroke(new Path2D("M232 301h300L232 523h300"));
  // With a radius of half its side the box is a circle, centred on 632, 514.
  fillBox(pen, [632 - 27, 514 - 27, 54, 54, 27], "#8DF7C8");
  context.restore();
}
