/*
 * Paints the lines of trades in two passes: the strokes behind, then the labels in front, each on
 * a plate that keeps it readable. Lines and labels are asked for anew with the scale of the
 * painting, and the places of the labels are taken as given. Each label's area is also reported to
 * the easel as one to be kept clear.
 */
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Easel, LayerPainting } from "../../base/chart/layer.ts";
import { strokeAcross } from "../../base/chart/lines/price-lines.ts";
import { clipped, fillHaloText, snap } from "../../base/chart/paint/pixels.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import { kindColor, lineStyle, type TradeLook } from "./line-style.ts";
import { inSight, PLATE_MARGIN, type PlacedLabel } from "./place-labels.ts";
import { SHORT_LINE_PX, type TradeLine } from "./trade-line.ts";

/** The height kept clear for a label: less than lies between two labels, since cleared areas must not overlap. */
const LABEL_H = 12;
const LABEL_HALO = 2;

/** How many of a label's last characters take the colour of a profit or a loss. */
const profitChars = ({ line: { pl, label } }: PlacedLabel): number =>
  pl && pl.chars > 0 && pl.chars < label.length ? pl.chars : 0;

/** A plate behind the label: candles show through it, but don't disturb the letters. */
function paintPlate({ ctx, ratio }: Easel, { side, x, y, width }: PlacedLabel, fill: string): void {
  // `x` is the right end of a label on the right and the left end of one on the left. A right one
  // at 992, 100 wide, gets a plate from 888 to 996 with its margins.
  const left = side === "left" ? x : x - width;
  ctx.fillStyle = fill;
  ctx.globalAlpha = 0.75;
  ctx.beginPath();
  ctx.roundRect(snap(left - PLATE_MARGIN, ratio), snap(y - 8, ratio), snap(width + 2 * PLATE_MARGIN, ratio), 15, 3);
  ctx.fill();
  // Put back at once, or the text that follows would be as translucent as the plate.
  ctx.globalAlpha = 1;
}

function paintLabel(easel: Easel, placed: PlacedLabel): void {
  const { ctx, ratio, color } = easel;
  const { line, side, x } = placed;
  const y = snap(placed.y, ratio);
  const ink = color(line.kind === "pending" ? "var(--ink-3)" : "var(--ink)");
  const panel = color("var(--surface)");
  const chars = profitChars(placed);
  paintPlate(easel, placed, panel);
  ctx.textAlign = side;
  // This return is needed: `slice(0, -0)` is empty and `slice(-0)` the whole text, so a label
  // without a profit would be painted entirely in the colour of a loss.
  if (chars === 0) {
    fillHaloText(ctx, line.label, x, y, ink, panel);
    return;
  }
  const [head, profit] = [line.label.slice(0, -chars), line.label.slice(-chars)];
  const measure = (text: string) => ctx.measureText(text).width;
  const tone = color(line.pl?.tone === "up" ? "var(--gain)" : "var(--loss)");
  // The two parts are laid out from the anchored end: on the right the profit ends at `x` and the
  // head stops where it begins, on the left the head starts at `x` and the profit follows.
  fillHaloText(ctx, head, side === "left" ? x : x - measure(profit), y, ink, panel);
  fillHaloText(ctx, profit, side === "left" ? x + measure(head) : x, y, tone, panel);
}

function keepClear(easel: Easel, { side, x, y, width }: PlacedLabel): void {
  easel.keepClear({
    x: Math.round(side === "left" ? x : x - width) - LABEL_HALO,
    y: Math.round(y) - LABEL_H / 2,
    width: width + 2 * LABEL_HALO,
    height: LABEL_H,
  });
}

/** `arranged` answers the lines as they are to be painted on a scale, and `placed` their labels. */
export function tradePainting(
  arranged: (scale: PriceScale) => readonly TradeLine[],
  placed: (scale: PriceScale, geo: ChartGeometry) => readonly PlacedLabel[],
  look: TradeLook,
): LayerPainting {
  return {
    behind(easel, { scale, layout: { plotW } }) {
      const lines = inSight(arranged(scale), scale);
      for (const { line, y } of lines) {
        strokeAcross(easel, y, line.short ? Math.max(0, plotW - SHORT_LINE_PX) : 0, plotW, lineStyle(line, look));
      }
      easel.count("lines", lines.length);
    },
    // Unlike the strokes, these are not limited to lines within the visible prices.
    tags: ({ scale }) =>
      arranged(scale).map((line) => ({ price: line.price, text: line.tag, color: kindColor(line, look) })),
    front(easel, { scale, geo, layout }) {
      const { ctx, ratio, font } = easel;
      // Set before any label is painted, because the split between head and profit is measured in
      // this font.
      ctx.font = `600 11px ${font}`;
      const labels = placed(scale, geo);
      clipped(ctx, { plotW: layout.plotW, ratio }, 0, layout.plotBottom, () => {
        for (const label of labels) paintLabel(easel, label);
      });
      for (const label of labels) keepClear(easel, label);
      easel.count("labels", labels.length);
      easel.count("plLabels", labels.filter(profitChars).length);
    },
  };
}
