import { type BarRule, rises } from "./bar-collector.ts";

/** A line for every close beyond the last line; to turn, the close must get beyond the last few. */
export const lineBreak: BarRule = {
  take(collector, candle, { lines }) {
    collector.addVolume(candle);
    const { close } = candle;
    const { last, start } = collector;
    if (!last) {
      if (close !== start) collector.push(candle, start, close);
      return;
    }
    const recent = collector.bars.slice(-lines);
    const above = rises(last) ? last.high : Math.max(...recent.map((line) => line.high));
    const below = rises(last) ? Math.min(...recent.map((line) => line.low)) : last.low;
    if (close > above) collector.push(candle, last.high, close);
    else if (close < below) collector.push(candle, last.low, close);
  },
};
