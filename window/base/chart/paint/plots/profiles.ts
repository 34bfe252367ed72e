/*
 * Draws volume by price as horizontal rows, either one profile at the plot's right edge or
 * several, each over its own span of bars. Both painters set the alpha, hand a start and a signed
 * length to the shared row painter, and put the alpha back to 1.
 */
import type { ChartFrame, ToY } from "../frame.ts";
import { type Canvas, crispWidth, snap } from "../pixels.ts";
import type { ProfileItem, ProfilesItem, VolumeRow } from "../plot-item.ts";
import { type ChartTheme, themeColor } from "../theme.ts";

/**
 * A share of the room, from 5% up to the given limit.
 */
const share = (width: number, most: number): number => Math.min(most, Math.max(0.05, width));

/** At the plot's right edge, growing leftwards. */
export function paintStudyProfile(ctx: Canvas, frame: ChartFrame, y: ToY, item: ProfileItem, theme: ChartTheme): void {
  ctx.globalAlpha = 0.32;
  // The negative length makes the rectangles grow leftwards from the edge.
  paintRows(ctx, frame, y, item.rows, frame.plotW, -frame.plotW * share(item.width, 0.6), theme);
  ctx.globalAlpha = 1;
}

/** Each from its first bar, growing rightwards. */
export function paintStudyProfiles(
  ctx: Canvas,
  frame: ChartFrame,
  y: ToY,
  item: ProfilesItem,
  theme: ChartTheme,
): void {
  ctx.globalAlpha = 0.3;
  for (const { i1, i2, width, rows } of item.items) {
    if (i1 > item.last || i2 < item.first) continue;
    const left = frame.x(i1) - frame.slot / 2;
    // Measured over the whole span, from the left side of the first bar's slot to the right side
    // of the last one's, even if part of it is out of view.
    const length = Math.max(2, (frame.x(i2) + frame.slot / 2 - left) * share(width, 1));
    paintRows(ctx, frame, y, rows, left, length, theme);
  }
  ctx.globalAlpha = 1;
}

function paintRows(
  ctx: Canvas,
  { ratio }: ChartFrame,
  y: ToY,
  rows: readonly VolumeRow[],
  from: number,
  longest: number,
  theme: ChartTheme,
): void {
  const hair = crispWidth(ratio);
  // The longest row sets the scale: with a most of 200, a volume of 50 takes a quarter of the
  // length. A NaN volume counts as 0, or it would spoil the maximum.
  const most = rows.reduce((most, { vol }) => Math.max(vol || 0, most), 0);
  for (const { lo, hi, vol, color } of rows) {
    // Written as a negation so that NaN is skipped too. A row that passes has a volume above 0, so
    // most can't be 0 in the division below.
    if (!Number.isFinite(lo + hi) || !(vol > 0)) continue;
    const top = snap(Math.min(y(lo), y(hi)), ratio);
    const height = snap(Math.max(y(lo), y(hi)), ratio) - top;
    ctx.fillStyle = themeColor(theme, color);
    // One hair is left off the height to part neighbouring rows, but a row never gets thinner than
    // a hair.
    ctx.fillRect(snap(from, ratio), top, snap((vol / most) * longest, ratio), Math.max(hair, height - hair));
  }
}
