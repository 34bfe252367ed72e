/*
 * Paints a chart's horizontal lines in three separate passes: the strokes, the text labels inside
 * the plot, and the tags on the price axis. Each pass gets lines whose heights are already worked
 * out. The label and tag passes settle positions first, paint second, and answer what was placed.
 */
import { formatNumber } from "../../format.ts";
import { SHORT_LINE_PX } from "../chart-line.ts";
import { paintAxisTag } from "./axis-tag.ts";
import type { ChartFrame } from "./frame.ts";
import { kindColor, lineStyle } from "./line-style.ts";
import { type Canvas, fillHaloText, snap, strokeHLine, withPen } from "./pixels.ts";
import { type PlacedLabel, placeLabels, placeTags, type ShownLine } from "./placement.ts";
import { type ChartTheme, fontOf } from "./theme.ts";

export function paintLines(ctx: Canvas, frame: ChartFrame, lines: readonly ShownLine[], theme: ChartTheme): void {
  const { plotW, ratio } = frame;
  for (const { line, y } of lines) {
    const style = lineStyle(line, frame.look.lines ?? {}, theme);
    // A short line keeps to the right end; a plot narrower than SHORT_LINE_PX is crossed in full,
    // as the start never goes below 0.
    const from = line.short ? Math.max(0, plotW - SHORT_LINE_PX) : 0;
    // The width travels apart from the pen, because withPen sets only colour, opacity and dash
    // while strokeHLine sets lineWidth itself.
    withPen(ctx, ratio, style, () => strokeHLine(ctx, from, plotW, y, ratio, style.width));
  }
}

/** How many of a label's last characters take the colour of a profit or a loss. */
export const profitChars = ({ line: { pl, label } }: PlacedLabel): number =>
  pl && pl.chars > 0 && pl.chars < label.length ? pl.chars : 0;

/** Candles show through it, but no longer between the letters. */
function paintLabelPlate(ctx: Canvas, ratio: number, { side, x, y }: PlacedLabel, width: number, fill: string): void {
  // A right-hand label's x is its right edge: 40 wide at x 100, it starts at 60 and its plate runs
  // from 56 to 104.
  const left = side === "left" ? x : x - width;
  ctx.fillStyle = fill;
  ctx.globalAlpha = 0.75;
  ctx.beginPath();
  ctx.roundRect(snap(left - 4, ratio), snap(y - 8, ratio), snap(width + 8, ratio), 15, 3);
  ctx.fill();
  ctx.globalAlpha = 1;
}

export function paintLineLabels(
  ctx: Canvas,
  frame: ChartFrame,
  lines: readonly ShownLine[],
  theme: ChartTheme,
): PlacedLabel[] {
  // Must come before placeLabels, since measureText answers for the font that is set at that
  // moment.
  ctx.font = fontOf(theme, 600, 11);
  const measure = (text: string) => ctx.measureText(text).width;
  const labels = placeLabels(frame, lines, measure);
  for (const placed of labels) {
    const { line, side, x } = placed;
    const y = snap(placed.y, frame.ratio);
    const ink = line.kind === "pending" ? theme.muted : theme.ink;
    const chars = profitChars(placed);
    paintLabelPlate(ctx, frame.ratio, placed, measure(line.label), theme.panel);
    ctx.textAlign = side;
    // Zero needs its own way out: slice(-0) is the whole text, so all of it would take the
    // profit's colour.
    if (chars === 0) {
      fillHaloText(ctx, line.label, x, y, ink, theme.panel);
      continue;
    }
    const [head, profit] = [line.label.slice(0, -chars), line.label.slice(-chars)];
    const tone = line.pl?.tone === "up" ? theme.upInk : theme.downInk;
    // Aligned right, the profit ends at x and the head ends where the profit begins; aligned left,
    // the head starts at x and pushes the profit along.
    fillHaloText(ctx, head, side === "left" ? x : x - measure(profit), y, ink, theme.panel);
    fillHaloText(ctx, profit, side === "left" ? x + measure(head) : x, y, tone, theme.panel);
  }
  return labels;
}

export function paintLineTags(
  ctx: Canvas,
  frame: ChartFrame,
  lines: readonly ShownLine[],
  theme: ChartTheme,
): ShownLine[] {
  // A tag too close to the last price's or to an earlier line's is dropped, so the order of the
  // lines sets their priority.
  const tags = placeTags(frame, lines);
  for (const { line, y } of tags) {
    const text = line.tag ?? formatNumber(line.price, frame.digits);
    const outline = kindColor(line, frame.look.lines ?? {}, theme);
    paintAxisTag(ctx, frame, y, text, theme.panel, outline, theme.ink, theme.font);
  }
  return tags;
}
