import { type BarCollector, type BarRule, closeAt, rises, TOLERANCE } from "./bar-collector.ts";
import type { PriceBar } from "./price-bar.ts";

/** Whether a kagi line is thick at its end. */
export const endsThick = (line: PriceBar): boolean => (line.flip === undefined) === Boolean(line.thick);

/** A line that goes on with the close, and turns when the close comes back by a box. */
export const kagi: BarRule = {
  take(collector, candle, { box }) {
    collector.addVolume(candle);
    const { close } = candle;
    const { last, start } = collector;
    if (!last) {
      if (Math.abs(close - start) >= box - TOLERANCE) collector.push(candle, start, close, { thick: close > start });
      return;
    }
    const onward = rises(last) ? close - last.close : last.close - close;
    if (onward > 0) extend(collector, last, close);
    else if (-onward >= box - TOLERANCE)
      extend(collector, collector.push(candle, last.close, last.close, { thick: endsThick(last) }), close);
  },
};

function extend(collector: BarCollector, line: PriceBar, close: number): void {
  closeAt(line, close);
  // Lines take turns, so the one before the last ended at the shoulder, or the waist, that this one is heading for.
  const turn = collector.bars.at(-3)?.close;
  if (turn === undefined || line.flip !== undefined) return;
  if (rises(line) ? !line.thick && close > turn : line.thick && close < turn) line.flip = turn;
}
