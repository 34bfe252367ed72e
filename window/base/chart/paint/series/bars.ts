/*
 * Draws a bar series as plain uprights in three ways: with open and close ticks, as columns from
 * the close down to the plot's floor, or as high-low bodies. The first two split the shown bars
 * into sides and set the fill once per side, the third has a single colour.
 */
import { isCrowded, shownBars } from "../columns.ts";
import type { ChartFrame } from "../frame.ts";
import { bodyLeft, type Canvas, candleBodyWidth, crispWidth, paintUprights, snap } from "../pixels.ts";
import type { CandlesItem } from "../plot-item.ts";
import type { ChartTheme } from "../theme.ts";
import { lineColor, sides } from "./sides.ts";

/** From the high to the low, with the open as a tick to the left and the close as one to the right. */
export function paintOhlcBars(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const { look, ratio, y } = frame;
  const hair = crispWidth(ratio);
  // How far a tick sticks out: half of what a candle's body has beyond its wick. A body of 7 and a
  // hair of 1 give 3.
  const tick = Math.max(hair, (candleBodyWidth(frame.slot, ratio) - hair) / 2);
  for (const { color, bars } of sides(shownBars(frame, item), look, theme, look.byPrevClose)) {
    ctx.fillStyle = color;
    paintUprights(ctx, ratio, hair, (upright) => {
      for (const { x, bar } of bars) upright(snap(x, ratio), y(bar.high), y(bar.low));
    });
    // On crowded bars the ticks would run into their neighbours, so only the uprights remain.
    if (isCrowded(frame)) continue;
    for (const { x, bar } of bars) {
      const left = snap(x, ratio);
      // Both ticks include the upright's own width, so no gap can open between them. The open's
      // ends at its right side, the close's starts at its left.
      ctx.fillRect(left - tick, snap(y(bar.open), ratio), tick + hair, hair);
      ctx.fillRect(left, snap(y(bar.close), ratio), tick + hair, hair);
    }
  }
}

export function paintCloseColumns(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const { ratio, y } = frame;
  const width = candleBodyWidth(frame.slot, ratio);
  const floor = frame.top + frame.plotH;
  // Passes true whatever the look says, unlike the bars with ticks.
  for (const { color, bars } of sides(shownBars(frame, item), frame.look, theme, true)) {
    ctx.fillStyle = color;
    paintUprights(ctx, ratio, width, (upright) => {
      for (const { x, bar } of bars) {
        const top = y(bar.close);
        // A close below the floor gives an upright of no height and not one that is turned over.
        upright(bodyLeft(x, width, ratio), top, Math.max(top, floor));
      }
    });
  }
}

export function paintHighLow(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const { ratio, y } = frame;
  const width = candleBodyWidth(frame.slot, ratio);
  ctx.fillStyle = lineColor(theme);
  paintUprights(ctx, ratio, width, (upright) => {
    for (const { x, bar } of shownBars(frame, item)) upright(bodyLeft(x, width, ratio), y(bar.high), y(bar.low));
  });
}
