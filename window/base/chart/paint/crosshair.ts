/*
 * Paints the crosshair: its lines, the price tag on the price axis and the time tag on the time
 * axis. The time tag's span is worked out by a function of its own, so that it can be known
 * without painting, and paintCrosshair takes the tag's edges from it.
 */
import { paintAxisTag } from "./axis-tag.ts";
import { TIME_TEXT_RISE } from "./backdrop.ts";
import type { ChartFrame, Crosshair } from "./frame.ts";
import type { LineStyle } from "./look.ts";
import { type Canvas, snap, strokeHLine, strokeVLine, withPen } from "./pixels.ts";
import { type ChartTheme, fontOf } from "./theme.ts";

const DASHES: Record<LineStyle, readonly number[]> = { solid: [], dot: [1, 3], dash: [4, 3] };

/** The part of the time axis that the crosshair's time takes. */
export function timeTagSpan(
  ctx: Canvas,
  { plotW, ratio }: Pick<ChartFrame, "plotW" | "ratio">,
  cross: Crosshair,
  theme: ChartTheme,
): [from: number, to: number] {
  // Must be set before the text is measured. paintCrosshair also counts on it, as it sets no font
  // for the time itself.
  ctx.font = fontOf(theme, 700, 11);
  const width = Math.ceil(ctx.measureText(cross.time).width) + 14;
  // Centred on the crosshair but kept in the plot: with a plotW of 600 and a width of 60, an x of
  // 590 gives 540 and an x of 10 gives 0.
  const left = snap(Math.min(plotW - width, Math.max(0, cross.x - width / 2)), ratio);
  return [left, left + width];
}

export function paintCrosshair(ctx: Canvas, frame: ChartFrame, cross: Crosshair, theme: ChartTheme): void {
  const { look, ratio, plotW, bottom, height } = frame;
  const y = cross.y !== undefined && cross.y >= 0 && cross.y <= bottom ? cross.y : undefined;
  withPen(ctx, ratio, { color: look.crossColor || theme.muted, dash: DASHES[look.cross ?? "dash"] }, () => {
    strokeVLine(ctx, cross.x, 0, bottom, ratio);
    if (y !== undefined) strokeHLine(ctx, 0, plotW, y, ratio);
  });
  if (y !== undefined && cross.price)
    paintAxisTag(ctx, frame, y, cross.price, theme.ink, undefined, theme.panel, theme.font);

  const [left, right] = timeTagSpan(ctx, frame, cross, theme);
  ctx.beginPath();
  ctx.roundRect(left, snap(bottom + 2, ratio), snap(right - left, ratio), snap(height - bottom - 4, ratio), 4);
  ctx.fillStyle = theme.ink;
  ctx.fill();
  ctx.fillStyle = theme.panel;
  ctx.textAlign = "center";
  ctx.fillText(cross.time, (left + right) / 2, height - TIME_TEXT_RISE);
}
