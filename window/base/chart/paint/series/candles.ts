/*
 * Draws the candle kinds one side at a time, first all wicks and then all bodies, so that bodies
 * cover the wicks behind them. The kind, the look's switches and the room inside a body decide
 * whether it is solid, outlined or both. A bar still forming is drawn empty with a dashed outline.
 * The fill colour is tracked across the whole call to save needless changes.
 */
import { type ShownBar, shownBars } from "../columns.ts";
import type { ChartFrame } from "../frame.ts";
import type { ChartLook } from "../look.ts";
import {
  bodyLeft,
  type Canvas,
  candleBodyWidth,
  centredWidth,
  crispWidth,
  paintUprights,
  snap,
  withPen,
} from "../pixels.ts";
import type { CandlesItem } from "../plot-item.ts";
import type { ChartTheme } from "../theme.ts";
import { sides } from "./sides.ts";

const FORMING_DASH = [3, 2];

interface Colors {
  body: string;
  border: string;
  wick: string;
}

interface Body {
  left: number;
  top: number;
  width: number;
  height: number;
}

/**
 * Each part may have a colour of its own and otherwise takes the side's.
 */
function colorsOf({ parts = {} }: ChartLook, up: boolean, base: string): Colors {
  return up
    ? { body: parts.bodyUp || base, border: parts.borderUp || base, wick: parts.wickUp || base }
    : { body: parts.bodyDown || base, border: parts.borderDown || base, wick: parts.wickDown || base };
}

/** Candles of every sort: plain, hollow, by volume, Heikin Ashi, bricks, lines and range bars. */
export function paintCandles(ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme): void {
  const { look, ratio, y } = frame;
  const hair = crispWidth(ratio);
  const hollow = item.kind === "hollow";
  const shown = shownBars(frame, item);
  const widthOf = bodyWidths(frame, item, shown);
  // Only an explicit false turns a part off, so a look that leaves it out shows it.
  const filled = look.body !== false;
  // Hollow candles need a border whatever the look says, since a rising one consists of nothing
  // else.
  const bordered = hollow || look.borders !== false;

  // Moved in by half a hair so that the stroke stays inside the body: with a width of 7 and a hair
  // of 1 its centre runs from 0.5 to 6.5 and its ink covers 0 to 7.
  const outline = ({ left, top, width, height }: Body) =>
    ctx.strokeRect(left + hair / 2, top + hair / 2, Math.max(hair, width - hair), Math.max(hair, height - hair));
  // Setting a colour costs more than filling a candle with it.
  let current = "";
  // Here current must match the context's fill style. Code that sets the style directly has to
  // update it too, or a change that is needed gets skipped.
  const fill = (color: string, { left, top, width, height }: Body) => {
    if (color !== current) ctx.fillStyle = color;
    current = color;
    ctx.fillRect(left, top, width, height);
  };

  ctx.lineJoin = "miter";
  // Hollow candles pass true whatever the look says: their empty or solid body already tells the
  // close against the open.
  for (const side of sides(shown, look, theme, hollow || look.byPrevClose)) {
    const colors = colorsOf(look, side.up, side.color);
    ctx.fillStyle = colors.wick;
    current = colors.wick;
    if (look.wick !== false)
      paintUprights(ctx, ratio, hair, (upright) => {
        // A forming bar gets a wick only if its range reaches beyond its body.
        for (const { x, bar } of side.bars)
          if (!bar.forming || bar.high - bar.low > Math.abs(bar.close - bar.open))
            upright(snap(x, ratio), y(bar.high), y(bar.low));
      });
    ctx.strokeStyle = colors.border;
    ctx.lineWidth = hair;

    for (const { x, bar } of side.bars) {
      const width = widthOf(bar.tick_volume);
      // A body as thin as its wick, and of the same colour, would not be seen.
      if (width === hair && look.wick !== false && colors.body === colors.wick && filled && !bar.forming) continue;
      const [open, close] = [snap(y(bar.open), ratio), snap(y(bar.close), ratio)];
      // An open equal to the close still leaves a line one hair high.
      const height = Math.max(hair, Math.abs(open - close));
      const body = { left: bodyLeft(x, width, ratio), top: Math.min(open, close), width, height };
      // An outline needs some inside to surround. With a hair of 1 a body 2 wide has no room and
      // one 3 wide has, and the 0.01 absorbs rounding.
      const room = Math.min(width, height) > 2 * hair + 0.01;

      if (bar.forming) {
        // The panel colour hides the wick behind the body, so the candle looks empty.
        fill(theme.panel, body);
        withPen(ctx, ratio, { color: colors.border, dash: FORMING_DASH }, () => outline(body));
        current = colors.border;
      } else if (room && (filled ? hollow && bar.close >= bar.open : bordered)) {
        fill(theme.panel, body);
        outline(body);
      } else if (filled) {
        fill(colors.body, body);
        // A border in the body's own colour would not show, so the stroke is saved.
        if (bordered && room && colors.border !== colors.body) outline(body);
      } else if (bordered) fill(colors.border, body);
    }
  }
}

/** From a bar's tick volume to the width of its body. */
function bodyWidths({ slot, ratio }: ChartFrame, { kind }: CandlesItem, shown: ShownBar[]): (volume: number) => number {
  const full = candleBodyWidth(slot, ratio);
  // The largest volume among the shown bars sets the scale, so widths change as bars scroll in and
  // out. Other kinds leave it at 0.
  const most = kind === "volume" ? shown.reduce((most, { bar }) => Math.max(most, bar.tick_volume), 0) : 0;
  // A bar with half the largest volume asks for half the full width before snapping. Without any
  // volume above 0 all bodies are full, which also avoids dividing by 0.
  return most > 0 ? (volume) => centredWidth(snap((full * volume) / most, ratio) + 0.01, ratio) : () => full;
}
