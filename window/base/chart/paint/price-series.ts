/*
 * Picks the painter for the price series by the kind of the item and hands everything on to it.
 * Several kinds share a painter, which reads the kind again to tell them apart: candles for hollow
 * and volume, the close line for area, step and markers.
 */
import type { ChartFrame } from "./frame.ts";
import type { Canvas } from "./pixels.ts";
import type { CandlesItem } from "./plot-item.ts";
import { paintCloseColumns, paintHighLow, paintOhlcBars } from "./series/bars.ts";
import { paintCandles } from "./series/candles.ts";
import { paintBaseline, paintCloseLine, paintHlcArea } from "./series/close-line.ts";
import { paintKagi } from "./series/kagi.ts";
import { paintPointFigure } from "./series/point-figure.ts";
import type { ChartTheme } from "./theme.ts";

type SeriesPainter = (ctx: Canvas, frame: ChartFrame, item: CandlesItem, theme: ChartTheme) => void;

/**
 * The record is keyed by every kind, so a new kind doesn't compile until it has a painter.
 */
const PAINTERS: Record<CandlesItem["kind"], SeriesPainter> = {
  bars: paintOhlcBars,
  candles: paintCandles,
  hollow: paintCandles,
  volume: paintCandles,
  line: paintCloseLine,
  markers: paintCloseLine,
  step: paintCloseLine,
  area: paintCloseLine,
  hlc: paintHlcArea,
  // Tested against undefined, so a base of 0 still counts. Without a base there is nothing to
  // split the line at, and it is drawn plain.
  baseline: (ctx, frame, item, theme) =>
    item.base === undefined
      ? paintCloseLine(ctx, frame, item, theme)
      : paintBaseline(ctx, frame, item, theme, item.base),
  columns: paintCloseColumns,
  highlow: paintHighLow,
  heikin: paintCandles,
  renko: paintCandles,
  linebreak: paintCandles,
  kagi: paintKagi,
  // Without a box size, or with one of 0, the close line stands in for the figures.
  pnf: (ctx, frame, item, theme) =>
    item.box ? paintPointFigure(ctx, frame, item, theme, item.box) : paintCloseLine(ctx, frame, item, theme),
  range: paintCandles,
};

export const paintPriceSeries: SeriesPainter = (ctx, frame, item, theme) =>
  PAINTERS[item.kind](ctx, frame, item, theme);
