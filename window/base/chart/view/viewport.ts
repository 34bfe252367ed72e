import type { PriceRange } from "../scales/price-scale.ts";
import { within } from "./numbers.ts";

export const PAD_RIGHT = 5;
const MIN_SPAN = 15;
const DEFAULT_SPAN = 120;
/** So many bars stay in view at either end of the data. */
const EDGE_BARS = 5;
/** Where a date that is gone to lies, as a share of the plot's width. */
export const DATE_SHARE = 0.1;

export interface ChartViewport {
  /** Bars across the plot. */
  span: number;
  /** Bars from the newest one to the plot's right edge: negative leaves empty room, positive looks back in time. */
  offset: number;
  /** The range that the user set; null follows the candles. */
  price: PriceRange | null;
}

/** What there is to look at: the number of candles, and the room that is kept right of the newest. */
export interface Extent {
  n: number;
  padRight: number;
}

/** The viewport on a plot of some width. `left` and `right` are the plot's edges, counted in bars. */
export interface BarWindow {
  span: number;
  left: number;
  right: number;
  slot: number;
  /** The visible candles; `last` is below `first` when there are none. */
  first: number;
  last: number;
  x: (index: number) => number;
  indexOfX: (x: number) => number;
}

const clampSpan = (span: number, { n, padRight }: Extent) => within(span, MIN_SPAN, Math.max(MIN_SPAN, n + padRight));

export function clampViewport({ span: wanted, offset, price }: ChartViewport, extent: Extent): ChartViewport {
  const span = clampSpan(wanted, extent);
  const home = -extent.padRight;
  return {
    span,
    offset: within(offset, Math.min(EDGE_BARS - span, home), Math.max(extent.n - EDGE_BARS, home)),
    price,
  };
}

export const latestViewport = (extent: Extent): ChartViewport => ({
  span: clampSpan(DEFAULT_SPAN, extent),
  offset: -extent.padRight,
  price: null,
});

/** The view moves along with new candles. */
export const followsNewest = ({ offset }: ChartViewport): boolean => offset < 1;

/** `anchor` is the share of the plot's width that stays in place; at the newest bar the right edge stays instead. */
export function zoomed(viewport: ChartViewport, extent: Extent, factor: number, anchor?: number): ChartViewport {
  const span = clampSpan(viewport.span * factor, extent);
  const atNewest = followsNewest(viewport) && viewport.offset > EDGE_BARS - viewport.span;
  if (anchor === undefined || atNewest) return { ...viewport, span };
  return { ...viewport, span, offset: viewport.offset + (1 - anchor) * (viewport.span - span) };
}

export function barWindow(span: number, offset: number, n: number, plotW: number): BarWindow {
  const right = n - offset;
  const left = right - span;
  const slot = plotW / span;
  return {
    span,
    left,
    right,
    slot,
    first: Math.max(0, Math.floor(left)),
    last: Math.min(n - 1, Math.ceil(right) - 1),
    x: (index) => (index - left + 0.5) * slot,
    indexOfX: (x) => left + x / slot - 0.5,
  };
}
