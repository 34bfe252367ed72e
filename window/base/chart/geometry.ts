import type { Candle } from "../../../core/studies/records.ts";

/** A place that stays with the candles: unix seconds of the broker's clock, and a price. */
interface ChartPoint {
  t: number;
  p: number;
}

/** For tags on the price axis: it leaves out those of the last price and of what stands at the broker, which nothing may cover. */
export const axisClipId = ({ clipId }: ChartGeometry): string => `${clipId}-axis`;

/** For what lies over the plot: it leaves out the texts that layers keep clear, which nothing may strike through. */
export const labelsClipId = ({ clipId }: ChartGeometry): string => `${clipId}-labels`;

/** A place on the page, as pointer events tell it. */
export interface PagePoint {
  clientX: number;
  clientY: number;
}

/**
 * Where times and prices lie on the chart, in pixels from its top left corner. A new record comes only when one of
 * the mappings or the candles changed, so what is drawn from it may be memoised on it.
 */
export interface ChartGeometry {
  /** Names an SVG clip path that covers the price plot. */
  clipId: string;
  plotW: number;
  plotH: number;
  top: number;
  /** The width of one bar. */
  slot: number;
  digits: number;
  tickSize?: number;
  candles: readonly Candle[];
  /** The centre of a bar; the index may be fractional, and may lie beyond the candles. */
  x: (index: number) => number;
  indexOfX: (x: number) => number;
  y: (price: number) => number;
  priceOfY: (y: number) => number;
  /** The bar to which a moment belongs. */
  barAt: (seconds: number) => number;
  /** Between the bars, a line's price at that moment. */
  indexOfTime: (seconds: number) => number;
  timeOfIndex: (index: number) => number;
  /** The nearest bar's time and the rounded price; with a magnet, a nearby open, high, low or close. */
  snap: (x: number, y: number, magnet: boolean) => ChartPoint;
  local: (event: PagePoint) => { px: number; py: number };
}
