import { isFarOut } from "../columns.ts";
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, withPen } from "../pixels.ts";
import type { LineItem } from "../plot-item.ts";
import { strokePoints } from "../stroke.ts";
import { type ChartTheme, themeColor } from "../theme.ts";
import { type Point, tracePieces } from "../trace.ts";

const WIDTH = 1.5;

/** With the bar on either side, so that the line runs out of the plot and doesn't end short of its edge. */
const piecesOf = (frame: ChartFrame, y: ToY, { values, first, last }: LineItem): Point[][] =>
  tracePieces(frame, y, values, { first: Math.max(0, first - 1), last: last + 1 });

/** From far out a line zigzags in every column: dashes would only fray it, and cost much. */
const dashOf = (frame: ChartFrame, { dash }: LineItem) => (isFarOut(frame) ? undefined : dash);

export function paintStudyLine(ctx: Canvas, frame: ChartFrame, y: ToY, item: LineItem, theme: ChartTheme): void {
  withPen(ctx, frame.ratio, { color: themeColor(theme, item.color), dash: dashOf(frame, item) }, () => {
    for (const piece of piecesOf(frame, y, item)) strokePoints(ctx, frame, piece, item.width ?? WIDTH);
  });
}

/** Each segment in the colour of the bar at which it ends. */
export function paintStudyLineTones(ctx: Canvas, frame: ChartFrame, y: ToY, item: LineItem, theme: ChartTheme): void {
  const runs = new Map<string, Point[][]>();
  for (const piece of piecesOf(frame, y, item)) {
    const colorAt = (k: number) => item.colors?.(piece[k].i) ?? item.color;
    for (let from = 0, to = 1; to < piece.length; to++) {
      const color = colorAt(to);
      if (to + 1 < piece.length && colorAt(to + 1) === color) continue;
      if (!runs.has(color)) runs.set(color, []);
      runs.get(color)?.push(piece.slice(from, to + 1));
      from = to;
    }
  }
  for (const [color, pieces] of runs)
    withPen(ctx, frame.ratio, { color: themeColor(theme, color), dash: dashOf(frame, item) }, () => {
      for (const piece of pieces) strokePoints(ctx, frame, piece, item.width ?? WIDTH);
    });
}
