import { formatSigned } from "../base/format.ts";
import { compactAmount } from "./texts.ts";

export const BARS_HEIGHT = 220;
const GUTTER = 64;
const TOP = 14;
const PLOT_HEIGHT = 180;
const LABEL_WIDTH = 70;
const DIGIT_WIDTH = 8;

/** Where the bars of these values, oldest first, and their scale stand. */
export function barsLayout(values: readonly number[], width: number) {
  const [worst, best] = [Math.min(0, ...values), Math.max(0, ...values)];
  const largest = Math.max(1, best, -worst);
  const lo = worst < 0 ? -1.1 * largest : 0;
  const hi = (best > 0 ? 1.1 : 0.1) * largest;
  const y = (value: number) => TOP + ((hi - value) / (hi - lo)) * PLOT_HEIGHT;

  const plotWidth = width - GUTTER;
  const slot = plotWidth / values.length;
  const every = Math.max(1, Math.ceil(LABEL_WIDTH / slot));
  const extremes = [best, worst].filter((value) => value !== 0).map((value) => values.lastIndexOf(value));
  // What reaches out of the plot on its left is cut off on paper.
  const hasRoom = (i: number) => (i + 0.5) * slot >= LABEL_WIDTH / 2;
  return {
    plotWidth,
    slot,
    barWidth: Math.min(24, 0.6 * slot),
    grid: [...new Set([lo, 0, hi])].map((value) => ({ y: y(value), label: compactAmount(value), zero: value === 0 })),
    bars: values.map((value, i) => ({
      middle: (i + 0.5) * slot,
      top: y(Math.max(0, value)),
      height: Math.max(1, Math.abs(y(value) - y(0))),
      named: (values.length - 1 - i) % every === 0 && hasRoom(i),
      /** The best and the worst carry their figure. */
      extreme: extremes.includes(i),
      figureMiddle: Math.max((i + 0.5) * slot, (formatSigned(value).length * DIGIT_WIDTH) / 2),
    })),
  };
}
