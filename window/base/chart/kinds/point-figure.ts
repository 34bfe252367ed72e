import { type BarRule, closeAt, rises, TOLERANCE } from "./bar-collector.ts";

/** Columns of whole boxes, rising (X) and falling (O) in turn. A price on an edge lies in the box above it. */
export const pointFigure: BarRule = {
  take(collector, candle, { box, reversal }) {
    collector.addVolume(candle);
    const boxOf = (price: number) => Math.floor(price / box + TOLERANCE);
    const at = boxOf(candle.close);
    const rise = (from: number) => collector.push(candle, from * box, (at + 1) * box);
    const fall = (from: number) => collector.push(candle, (from + 1) * box, at * box);
    const { last } = collector;

    if (!last) {
      const start = boxOf(collector.start);
      if (at > start) rise(start);
      else if (at < start) fall(start);
    } else if (rises(last)) {
      const top = Math.round(last.close / box) - 1;
      if (at > top) closeAt(last, (at + 1) * box);
      else if (at <= top - reversal) fall(top - 1);
    } else {
      const bottom = Math.round(last.close / box);
      if (at < bottom) closeAt(last, at * box);
      else if (at >= bottom + reversal) rise(bottom + 1);
    }
  },
};
