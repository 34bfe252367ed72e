/*
 * Cuts the price's path into bars one box high. Each candle is walked point by point, and `moveTo`
 * stretches the last bar or completes it and opens new ones.
 */
import type { Candle } from "../../../../core/studies/records.ts";
import { type BarCollector, type BarRule, closeAt, MAX_BARS_A_MOVE, TOLERANCE } from "./bar-collector.ts";

/** The way that the price most likely took within a candle. */
const pathOf = ({ open, high, low, close }: Candle): number[] =>
  close >= open ? [open, low, high, close] : [open, high, low, close];

/** Bars of one box's height; the last one is still growing. */
export const range: BarRule = {
  take(collector, candle, { box }) {
    collector.addVolume(candle);
    for (const price of pathOf(candle)) moveTo(collector, candle, price, box);
  },
  leastBars(candle, before, box) {
    // Starts at the close before, so that a gap between candles counts as a leg.
    const path = [before.close, ...pathOf(candle)];
    // Must not count too many, or `firstNeeded` would stop too early: a leg of 35 with a box of 10
    // counts as 2.
    const ends = (leg: number) => Math.max(0, Math.floor(Math.abs(path[leg + 1] - path[leg]) / box) - 1);
    return ends(0) + ends(1) + ends(2) + ends(3);
  },
};

function moveTo(collector: BarCollector, candle: Candle, price: number, box: number): void {
  let bar = collector.last ?? collector.push(candle, price, price);
  const [from, step] = price > bar.high ? [bar.low, box] : [bar.high, -box];
  // From 0 to 25 with a box of 10 completes two bars. Exactly 10 completes none, as the tolerance
  // keeps it just under one.
  const ends = Math.ceil(((price - from) * Math.sign(step) - TOLERANCE) / box) - 1;
  if (ends > 0) closeAt(bar, from + step);
  for (let left = Math.min(ends, MAX_BARS_A_MOVE); left > 0; left--) {
    const open = from + (ends - left + 1) * step;
    bar = collector.push(candle, open, left > 1 ? from + (ends - left + 2) * step : open);
  }
  closeAt(bar, price);
}
