import { formatNumber } from "../../format.ts";
import type { Crosshair } from "../paint/frame.ts";
import { within } from "../view/numbers.ts";
import { labelDigitsOf, type Plot } from "../view/plot.ts";
import { longTimeLabel } from "./time-axis.ts";

/** A pane lower than this shows no values. */
const READABLE_PANE_H = 40;

/** What the user points at: a place in the chart, or the bar that is read by keyboard. */
export type Aim = { x: number; y: number } | { bar: number };

export interface Cross {
  /** May lie beyond the candles. */
  bar: number;
  /** The same, when there is a candle. */
  candle: number | null;
  /** The pointer's height; null while reading by keyboard. */
  y: number | null;
}

export function crossOf(aim: Aim | null, { layout, win, bars }: Plot): Cross | null {
  if (!aim) return null;
  if ("bar" in aim) return aim.bar < win.first || aim.bar > win.last ? null : { ...aim, candle: aim.bar, y: null };
  if (aim.x < 0 || aim.x > layout.plotW || aim.y < 0 || aim.y > layout.bottom) return null;
  const bar = Math.floor(win.left + aim.x / win.slot);
  return { bar, candle: bar >= 0 && bar < bars.n ? bar : null, y: aim.y };
}

/** One bar further by keyboard; the first press lands on the last visible bar. */
export function readOn(aim: Aim | null, step: -1 | 1, plot: Plot): Aim | null {
  const { first, last } = plot.win;
  if (last < first) return null;
  const from = crossOf(aim, plot)?.candle ?? null;
  return { bar: from === null ? last : within(from + step, first, last) };
}

function valueAt(y: number, { layout, panes, scale, props }: Plot): string | undefined {
  if (y <= layout.plotBottom) {
    const price = scale.priceOfY(y);
    return scale.percentLabel?.(price) ?? formatNumber(price, labelDigitsOf(props));
  }
  const pane = panes.find(({ top, height }) => y <= top + height);
  return pane && pane.height >= READABLE_PANE_H ? formatNumber(pane.valueOfY(y), pane.study.digits) : undefined;
}

export function crossReadout(cross: Cross, plot: Plot): Crosshair {
  const readout = { x: plot.win.x(cross.bar), time: longTimeLabel(plot, cross.bar) };
  const y = cross.y ?? plot.scale.y(plot.props.candles[cross.bar].close);
  // A close outside the range that the user set is no value of the pane below.
  const price = cross.y === null && y > plot.layout.plotBottom ? undefined : valueAt(y, plot);
  return price === undefined ? readout : { ...readout, y, price };
}
