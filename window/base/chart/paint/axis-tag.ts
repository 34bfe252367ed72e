import { formatNumber } from "../../format.ts";
import type { ChartFrame } from "./frame.ts";
import { type Canvas, crispWidth, snap } from "./pixels.ts";
import { placeTags, type ShownTag, TAG_HEIGHT } from "./placement.ts";
import type { ChartTheme } from "./theme.ts";

/** Where the figures of the price axis begin, from the plot's edge. */
const AXIS_TEXT_INSET = 8;

/** The plate of a tag whose first line stands at y. */
export function paintTagPlate(
  ctx: Canvas,
  { plotW, axisW, ratio }: ChartFrame,
  y: number,
  height: number,
  fill: string,
  outline?: string,
): void {
  const edge = outline ? crispWidth(ratio, 1.25) : 0;
  const [left, top] = [snap(plotW + 2, ratio), snap(y - TAG_HEIGHT / 2, ratio)];
  ctx.beginPath();
  ctx.roundRect(left + edge / 2, top + edge / 2, snap(axisW - 4, ratio) - edge, snap(height, ratio) - edge, 4);
  ctx.fillStyle = fill;
  ctx.fill();
  if (!outline) return;
  ctx.lineWidth = edge;
  ctx.strokeStyle = outline;
  ctx.stroke();
}

/** In the context's font and colour. A figure too long for the axis is set narrower, never cut off. */
export function fillAxisText(ctx: Canvas, { plotW, axisW, ratio }: ChartFrame, text: string, y: number): void {
  ctx.textAlign = "left";
  ctx.fillText(text, plotW + AXIS_TEXT_INSET, snap(y, ratio) + 0.5, axisW - AXIS_TEXT_INSET - 4);
}

export function paintAxisTag(
  ctx: Canvas,
  frame: ChartFrame,
  y: number,
  text: string,
  fill: string,
  outline: string | undefined,
  textColor: string,
  font: string,
): void {
  paintTagPlate(ctx, frame, y, TAG_HEIGHT, fill, outline);
  ctx.font = `700 11px ${font}`;
  ctx.fillStyle = textColor;
  fillAxisText(ctx, frame, text, y);
}

/** Answers those that found room. */
export function paintTags(
  ctx: Canvas,
  frame: ChartFrame,
  tags: readonly ShownTag[],
  { panel, grid, muted, ink, font }: ChartTheme,
): ShownTag[] {
  const placed = placeTags(frame, tags);
  for (const { tag, y } of placed) {
    const [outline, textColor] = tag.pale ? [grid, muted] : [tag.color, ink];
    const text = tag.text ?? formatNumber(tag.price, frame.digits);
    paintAxisTag(ctx, frame, y, text, panel, outline, textColor, font);
  }
  return placed;
}
