/*
 * Draws the series as lines through one price per bar: the close alone, plain, stepped, filled or
 * with markers, the close between high and low, or the close split at a base level. Each painter
 * first traces its points, then lays the translucent fills, then strokes the lines over them.
 * Points and strokes come from shared helpers, so the line looks alike in each of them.
 */
import type { ChartFrame } from "../frame.ts";
import { type Canvas, clipped, crispWidth, halfPixel, strokeHLine, withPen } from "../pixels.ts";
import type { CandlesItem } from "../plot-item.ts";
import { strokePoints, strokeWhole } from "../stroke.ts";
import type { ChartTheme } from "../theme.ts";
import { type Corner, fillBetweenEdges, type Point, tracePieces } from "../trace.ts";
import { downColor, lineColor, upColor } from "./sides.ts";

/**
 * Also the narrowest slot, in px, at which the line gets a whole stroke or steps.
 */
const WIDTH = 2;
const FILL_ALPHA = 0.14;

/** With the bar on either side, so that the line runs out of the plot and doesn't end short of its edge. */
function pointsOf(frame: ChartFrame, item: CandlesItem, price: "close" | "high" | "low"): Point[] {
  const first = Math.max(0, item.first - 1);
  const last = Math.min(item.candles.length - 1, item.last + 1);
  // Holds only the range needed, so index 0 is bar first and the trace is told of that offset. For
  // bars 100 to 199 of 500 it spans 99 to 200, which is 102 prices. With no candles it is empty.
  const prices = new Float64Array(Math.max(0, last - first + 1));
  for (let i = first; i <= last; i++) prices[i - first] = item.candles[i][price];
  return tracePieces(frame, frame.y, prices, { first, last }, { offset: first }).flat();
}

const stroke = (ctx: Canvas, frame: ChartFrame, points: readonly Point[], color: string, width = WIDTH) =>
  withPen(ctx, frame.ratio, { color }, () =>
    // A whole stroke costs more, but the price's own line is worth it while its corners can be told apart.
    frame.slot >= WIDTH ? strokeWhole(ctx, points, width) : strokePoints(ctx, frame, points, width),
  );

/**
 * The outline runs along forth and returns along back, which is why a level edge of two corners is
 * enough to close an area.
 */
const fill = (ctx: Canvas, frame: ChartFrame, forth: readonly Corner[], back: readonly Corner[], color: string) =>
  withPen(ctx, frame.ratio, { color, alpha: FILL_ALPHA }, () => fillBetweenEdges(ctx, forth, back));

/** A level edge under or over the whole line. */
const levelAt = (points: readonly Point[], y: number): Corner[] =>
  points.length > 0 ? [points[0], points[points.length - 1]].map(({ x }) => ({ x, y })) : [];

export function paintCloseLine(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const points = pointsOf(frame, item, "close");
  const color = lineColor(theme);
  if (item.kind === "area") fill(ctx, frame, points, levelAt(points, frame.top + frame.plotH), color);
  // Steps on slots under 2 px would merge, so the plain line takes over there.
  if (item.kind === "step" && frame.slot >= WIDTH)
    withPen(ctx, frame.ratio, { color }, () =>
      strokeWhole(ctx, stepped(points, frame.ratio), crispWidth(frame.ratio, WIDTH)),
    );
  else stroke(ctx, frame, points, color);
  // The markers are 6 px across, so on narrower slots they would overlap.
  if (item.kind !== "markers" || frame.slot < 6) return;

  ctx.fillStyle = color;
  // A rim in the panel's colour sets each marker off from the line that runs through it.
  ctx.strokeStyle = theme.panel;
  ctx.lineWidth = 1.5;
  for (const { x, y } of points) {
    ctx.beginPath();
    ctx.arc(x, y, 3, 0, 2 * Math.PI);
    ctx.fill();
    ctx.stroke();
  }
}

/** Flat up to each bar, then straight up or down. */
function stepped(points: readonly Point[], ratio: number): Point[] {
  const crisp = (v: number) => halfPixel(v, ratio, WIDTH);
  // Each point becomes two at its own x, first at the previous height and then at its own. Leaving
  // aside the shift and rounding, (10, 50) and (20, 40) give (10, 50) twice, then (20, 50) and
  // (20, 40). The first point has no predecessor and repeats itself.
  return points.flatMap((point, k) =>
    [points[k - 1] ?? point, point].map(({ y }) => ({ ...point, x: crisp(point.x - 1), y: crisp(y - 1) })),
  );
}

export function paintHlcArea(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  // Three traces over the same bars, so that each pair of lines can bound a fill.
  const [highs, lows, closes] = (["high", "low", "close"] as const).map((price) => pointsOf(frame, item, price));
  const [up, down] = [upColor(frame.look, theme), downColor(frame.look, theme)];
  fill(ctx, frame, highs, closes, up);
  fill(ctx, frame, lows, closes, down);
  stroke(ctx, frame, highs, up, 1);
  stroke(ctx, frame, lows, down, 1);
  // The close comes last and at full width, so that it lies over both tints and the thin lines.
  stroke(ctx, frame, closes, lineColor(theme));
}

export function paintBaseline(
  ctx: Canvas,
  frame: ChartFrame,
  item: CandlesItem,
  theme: ChartTheme,
  base: number,
): void {
  const { look, ratio, top, plotH } = frame;
  const points = pointsOf(frame, item, "close");
  const level = halfPixel(frame.y(base), ratio);
  // Draws the entire line and its fill but lets only one side of the level through. Painted twice,
  // this changes colour exactly at the level, with no crossings to work out.
  const half = (from: number, to: number, color: string) =>
    clipped(ctx, frame, from, to, () => {
      fill(ctx, frame, points, levelAt(points, level), color);
      stroke(ctx, frame, points, color);
    });
  half(top, level, upColor(look, theme));
  half(level, top + plotH, downColor(look, theme));
  // Drawn after both halves, so that the level stays visible over them.
  withPen(ctx, ratio, { color: theme.muted, dash: [2, 3] }, () =>
    strokeHLine(ctx, 0, frame.plotW, frame.y(base), ratio),
  );
}
