/*
 * Paints one pane below the prices: separator, grid with its figures, then levels and studies
 * clipped to the pane, using the pane's own price scale.
 */
import { formatNumber } from "../../format.ts";
import { fillAxisText } from "./axis-tag.ts";
import { tickDecimals } from "./backdrop.ts";
import type { ChartFrame, PaneFrame } from "./frame.ts";
import { type Canvas, clipped, crispWidth, snap, strokeHLine, withPen } from "./pixels.ts";
import { paintStudyPlot } from "./study-plot.ts";
import { type ChartTheme, fontOf } from "./theme.ts";

/** A lower pane is folded: it shows its separator only. */
const LEAST_OPEN_H = 40;

export function paintPane(ctx: Canvas, frame: ChartFrame, pane: PaneFrame, theme: ChartTheme): void {
  const { plotW, ratio } = frame;
  const { top, height, y } = pane;
  withPen(ctx, ratio, { color: theme.muted, alpha: 0.45 }, () => strokeHLine(ctx, 0, frame.width, top, ratio));
  // The separator is already painted, so a folded pane still shows its upper edge.
  if (height < LEAST_OPEN_H) return;

  // Keeps figures off the edges: a pane at 430 that is 60 high keeps ticks from 438 to 484.
  const ticks = pane.ticks.filter((tick) => y(tick) >= top + 8 && y(tick) <= top + height - 6);
  ctx.fillStyle = theme.grid;
  for (const tick of ticks) ctx.fillRect(0, snap(y(tick), ratio), plotW, crispWidth(ratio));
  ctx.font = fontOf(theme, 400, 11);
  ctx.fillStyle = theme.axis;
  // Takes all ticks, not just the kept ones, so dropping one at an edge cannot change the
  // decimals.
  const decimals = tickDecimals(pane.ticks, pane.digits);
  for (const tick of ticks) fillAxisText(ctx, frame, formatNumber(tick, decimals), y(tick));

  // Starts a pixel lower to spare the separator.
  clipped(ctx, frame, top + 1, top + height, () => {
    withPen(ctx, ratio, { color: theme.muted, alpha: 0.6, dash: [5, 4] }, () => {
      for (const level of pane.levels) strokeHLine(ctx, 0, plotW, y(level), ratio);
    });
    for (const item of pane.series) paintStudyPlot(ctx, frame, y, top, height, item, theme);
  });
}
