import { formatNumber } from "../../format.ts";
import { fillAxisText } from "./axis-tag.ts";
import type { ChartFrame } from "./frame.ts";
import { type Canvas, crispWidth, fillBetween, snap, strokeVLine, withPen } from "./pixels.ts";
import { labelledTicks, type ShownTag } from "./placement.ts";
import { type ChartTheme, fontOf } from "./theme.ts";

/* What lies behind the prices and around them. */

const TEXT_SIZE = 11;

/** The middle of the time axis' texts, from the canvas' lower edge. */
export const TIME_TEXT_RISE = 10;

export function paintGrid(ctx: Canvas, frame: ChartFrame, theme: ChartTheme): void {
  const { look, ratio, top, plotH, plotW } = frame;
  const hair = crispWidth(ratio);
  ctx.fillStyle = theme.grid;
  if (look.vGrid) for (const { x } of frame.timeTicks) fillBetween(ctx, snap(x, ratio), hair, top, top + plotH, ratio);
  if (look.hGrid !== false) for (const tick of frame.ticks) ctx.fillRect(0, snap(frame.y(tick), ratio), plotW, hair);
}

/** With the decimals of every other price on the axis, so that the figures stand under each other. */
export function paintPriceLabels(ctx: Canvas, frame: ChartFrame, tags: readonly ShownTag[], theme: ChartTheme): void {
  ctx.font = fontOf(theme, 400, frame.look.text ?? TEXT_SIZE);
  ctx.fillStyle = theme.axis;
  const decimals = tickDecimals(frame.ticks, frame.digits);
  for (const tick of labelledTicks(frame, tags))
    fillAxisText(ctx, frame, frame.tickLabel?.(tick) ?? formatNumber(tick, decimals), frame.y(tick));
}

/** More than `digits` only where two ticks would else read the same. */
export function tickDecimals(ticks: readonly number[], digits: number): number {
  if (ticks.length < 2) return digits;
  const needed = Math.ceil(-Math.log10(Math.abs(ticks[1] - ticks[0])) - 1e-6);
  return Math.min(10, Math.max(digits, needed));
}

const SHARE_BEFORE = { left: 0, center: 0.5, right: 1 };

/** A label that would lie half under something is left out. */
export function paintTimeLabels(
  ctx: Canvas,
  frame: ChartFrame,
  theme: ChartTheme,
  covered?: readonly [from: number, to: number],
): void {
  ctx.font = fontOf(theme, 400, frame.look.text ?? TEXT_SIZE);
  ctx.fillStyle = theme.axis;
  for (const { x, label, anchor } of frame.timeTicks) {
    const width = covered ? ctx.measureText(label).width : 0;
    const left = x - SHARE_BEFORE[anchor] * width;
    if (covered && left < covered[1] && left + width > covered[0]) continue;
    ctx.textAlign = anchor;
    ctx.fillText(label, snap(x, frame.ratio), frame.height - TIME_TEXT_RISE);
  }
}

/** Where the date changes, and where another chart's crosshair stands. */
export function paintTimeLines(ctx: Canvas, frame: ChartFrame, theme: ChartTheme): void {
  const { breaks = [], lockX, ratio, top, plotH } = frame;
  withPen(ctx, ratio, { color: theme.muted, alpha: 0.45, dash: [1, 4] }, () => {
    // Of breaks closer together than their own dots, only the first is drawn.
    let before = Number.NEGATIVE_INFINITY;
    for (const x of breaks) {
      if (x - before < 5) continue;
      strokeVLine(ctx, x, top, top + plotH, ratio);
      before = x;
    }
  });
  if (lockX !== undefined)
    withPen(ctx, ratio, { color: theme.accent, alpha: 0.9, dash: [5, 3] }, () =>
      strokeVLine(ctx, lockX, top, top + plotH, ratio),
    );
}
