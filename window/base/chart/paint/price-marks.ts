/*
 * Draws the price levels that belong to the series itself: dotted marks with a text in the plot,
 * and the last price as a line with a tag on the axis. Prices that are not shown are skipped in
 * both. The tag is built in order, plate first and texts on top.
 */
import { formatNumber } from "../../format.ts";
import { fillAxisText, paintTagPlate } from "./axis-tag.ts";
import type { ChartFrame } from "./frame.ts";
import { type Canvas, fillHaloText, snap, strokeHLine, withPen } from "./pixels.ts";
import { isShown, NOTE_HEIGHT, TAG_HEIGHT } from "./placement.ts";
import { downColor, upColor } from "./series/sides.ts";
import { type ChartTheme, contrastInk, fontOf } from "./theme.ts";

const LEGEND_H = 64;

export function paintPriceMarks(ctx: Canvas, frame: ChartFrame, theme: ChartTheme): void {
  const { look, plotW, ratio } = frame;
  const colors = { up: upColor(look, theme), down: downColor(look, theme), muted: theme.muted };
  for (const { price, label, tone } of look.marks ?? []) {
    if (!isShown(frame, price)) continue;
    const y = snap(frame.y(price), ratio);
    withPen(ctx, ratio, { color: colors[tone], alpha: 0.8, dash: [2, 4] }, () => strokeHLine(ctx, 0, plotW, y, ratio));
    ctx.font = fontOf(theme, 600, 10);
    // The visible high always lies up there, where the legend would cover its text.
    const underLegend = y - frame.top < LEGEND_H;
    ctx.textAlign = underLegend ? "right" : "left";
    const text = `${label} ${formatNumber(price, frame.digits)}`;
    // The text sits above its line unless that is less than 40 px from the top. At 30 px it goes
    // below the line and to the right, at 50 px above it and still to the right, from 64 px above
    // it on the left.
    fillHaloText(ctx, text, underLegend ? plotW - 8 : 6, y - frame.top < 40 ? y + 13 : y - 7, theme.muted, theme.panel);
  }
}

export function paintLastPrice(ctx: Canvas, frame: ChartFrame, theme: ChartTheme): void {
  const { bid, bidNote, look, ratio } = frame;
  if (!isShown(frame, bid)) return;
  const y = frame.y(bid);
  const chosen = look.lastColor;
  const color = chosen || theme.accent;
  // The line is on unless the look turns it off with false, and the tag is painted either way.
  if (look.lastLine !== false) withPen(ctx, ratio, { color }, () => strokeHLine(ctx, 0, frame.plotW, y, ratio));

  // The plate grows by the note's height only when there is a note. It has to come before the
  // texts, which it would cover.
  paintTagPlate(ctx, frame, y, TAG_HEIGHT + (bidNote ? NOTE_HEIGHT : 0), color);
  // A chosen colour may be light or dark, so its ink is worked out from it, while the accent has
  // its own in the theme.
  ctx.fillStyle = chosen ? contrastInk(chosen) : theme.onAccent;
  ctx.font = fontOf(theme, 700, 11);
  fillAxisText(ctx, frame, look.valueLabel?.(bid) ?? formatNumber(bid, frame.digits), y);
  if (!bidNote) return;
  ctx.font = fontOf(theme, 400, 11);
  fillAxisText(ctx, frame, bidNote, y + NOTE_HEIGHT);
}
