/*
 * Tints the space between two lines in one colour where a is on top and in another where b is. The
 * shared pairing yields the runs, which are cut at the crossings and then painted colour by
 * colour.
 */
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, withPen } from "../pixels.ts";
import type { CloudItem } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";
import { fillRun, type Pair, pairRuns } from "./pairs.ts";

/** Cut wherever the lines cross. Each piece takes in the next one's first bar, so that they meet. */
function cloudPieces(run: readonly Pair[]): Pair[][] {
  const pieces: Pair[][] = [];
  for (let from = 0, to = 1; to < run.length; to++) {
    // For over = true, true, false, false the cuts give bars 0 to 2 and 2 to 3. The last bar
    // closes its piece even without a crossing.
    if (run[to].over === run[from].over && to < run.length - 1) continue;
    pieces.push(run.slice(from, to + 1));
    from = to;
  }
  return pieces;
}

export function paintStudyCloud(ctx: Canvas, frame: ChartFrame, y: ToY, item: CloudItem, theme: ChartTheme): void {
  const pieces = pairRuns(frame, y, item.a, item.b, item).flatMap(cloudPieces);
  for (const over of [true, false])
    withPen(ctx, frame.ratio, { color: themeColor(theme, over ? item.up : item.down), alpha: 0.16 }, () => {
      for (const piece of pieces) if (piece[0].over === over) fillRun(ctx, frame, piece);
    });
}
