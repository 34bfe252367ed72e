import type { Easel, LayerPainting } from "../layer.ts";
import { type Pen, strokeHLine, withPen } from "../paint/pixels.ts";
import type { PriceScale } from "../scales/price-scale.ts";
import { PLOT_TOP } from "../view/layout.ts";

/** The height in which a line takes the pointer. */
export const HIT_LINE_H = 11;

export const inPlot = ({ plotH }: PriceScale, y: number): boolean => y >= PLOT_TOP && y <= PLOT_TOP + plotH;

interface LinePen extends Pen {
  width?: number;
}

export function strokeAcross(easel: Easel, y: number, from: number, to: number, pen: LinePen): void {
  const { ctx, ratio, color } = easel;
  withPen(ctx, ratio, { ...pen, color: color(pen.color) }, () => strokeHLine(ctx, from, to, y, ratio, pen.width));
}

/** A line across the plot with its price on the axis. */
interface PriceLine extends LinePen {
  price: number;
  tagColor: string;
}

/** `counted`: the canvas' attribute that tells how many of them are in sight. */
export const priceLinesPainting = (counted: string, lines: () => readonly PriceLine[]): LayerPainting => ({
  behind(easel, { scale, layout }) {
    const seen = lines().filter(({ price }) => price >= scale.lo && price <= scale.hi);
    for (const line of seen) strokeAcross(easel, scale.y(line.price), 0, layout.plotW, line);
    easel.count(counted, seen.length);
  },
  tags: () =>
    lines().map(({ price, tagColor, alpha = 1 }) => ({ price, color: tagColor, pale: alpha < 1, yields: true })),
});
