import type { PriceBar } from "../kinds/price-bar.ts";
import type { ChartFrame } from "./frame.ts";
import { crispWidth } from "./pixels.ts";
import type { BarRange, CandlesItem } from "./plot-item.ts";

/*
 * Zoomed far out, many bars share one column of pixels. They are then read as one, so that a frame never paints more
 * shapes than the plot is wide.
 */

export type BarScale = Pick<ChartFrame, "x" | "slot" | "ratio">;

/** Bars `first` to `last`, all drawn at x. */
interface Column extends BarRange {
  x: number;
}

export const isCrowded = ({ slot, ratio }: BarScale): boolean => slot < crispWidth(ratio);

/** With four bars a pixel and more, a line is only the band that it sweeps. */
export const isFarOut = ({ slot }: BarScale): boolean => slot < 0.25;

/** From far out a line goes up in one pixel and down in the next, and so sweeps its band with half the strokes. */
export const lineUnit = (scale: BarScale): number => crispWidth(scale.ratio) * (isFarOut(scale) ? 2 : 1);

/** All lines of a frame ask for the same few ranges. */
const columnsByScale = new WeakMap<BarScale, Map<string, Column[]>>();

/** One column a bar while a bar is at least `unit` wide. */
export function columnsOf(scale: BarScale, range: BarRange, unit = crispWidth(scale.ratio)): readonly Column[] {
  const known = columnsByScale.get(scale) ?? new Map<string, Column[]>();
  const key = `${range.first} ${range.last} ${unit}`;
  const columns = known.get(key) ?? divide(scale, range, unit);
  columnsByScale.set(scale, known.set(key, columns));
  return columns;
}

function divide(scale: BarScale, { first, last }: BarRange, unit: number): Column[] {
  const columns: Column[] = [];
  const crowded = scale.slot < unit;
  for (let i = first; i <= last; i++) {
    const centre = scale.x(i);
    const x = crowded ? Math.round(centre / unit) * unit : centre;
    const more = crowded ? Math.max(0, Math.ceil((x + unit / 2 - centre) / scale.slot) - 1) : 0;
    columns.push({ x, first: i, last: Math.min(last, i + more) });
    i += more;
  }
  return columns;
}

export interface ShownBar {
  x: number;
  bar: PriceBar;
  /** The close before it; for the very first bar, its own open. */
  before: number;
}

export function shownBars(scale: BarScale, item: CandlesItem): ShownBar[] {
  const { candles } = item;
  return columnsOf(scale, item).map(({ x, first, last }) => ({
    x,
    bar: first === last ? candles[first] : joined(candles, first, last),
    before: first > 0 ? candles[first - 1].close : candles[0].open,
  }));
}

function joined(candles: readonly PriceBar[], first: number, last: number): PriceBar {
  let { high, low } = candles[first];
  for (let i = first + 1; i <= last; i++) {
    const candle = candles[i];
    if (candle.high > high) high = candle.high;
    if (candle.low < low) low = candle.low;
  }
  const { time, open, tick_volume } = candles[first];
  return { time, open, high, low, close: candles[last].close, tick_volume };
}

/**
 * For signs that stand on single bars: says no to one that would lie on top of an earlier one. Only where bars are
 * crowded; with room, every sign is painted.
 */
export function freeSpots(scale: BarScale, width: number, height: number): (x: number, y: number) => boolean {
  if (!isCrowded(scale)) return () => true;
  const taken = new Set<number>();
  // Counted from the first bar and not from the plot's edge, so that the same signs stay while the chart is dragged.
  const origin = scale.x(0);
  return (x, y) => {
    const cell = Math.round((x - origin) / width) * 4096 + Math.round(y / height);
    return !taken.has(cell) && Boolean(taken.add(cell));
  };
}
