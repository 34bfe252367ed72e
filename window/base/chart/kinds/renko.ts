import type { Candle } from "../../../../core/studies/records.ts";
import { type BarCollector, type BarRule, MAX_BARS_A_MOVE, TOLERANCE } from "./bar-collector.ts";

/** A brick for every box that the close gets beyond the last brick. */
export const renko: BarRule = {
  take(collector, candle, { box }) {
    collector.addVolume(candle);
    // Counted in boxes, so that no rounding error grows from brick to brick.
    const top = Math.round((collector.last?.high ?? collector.start) / box);
    const bottom = Math.round((collector.last?.low ?? collector.start) / box);
    const upTo = Math.floor((candle.close + TOLERANCE) / box);
    const downTo = Math.ceil((candle.close - TOLERANCE) / box);
    const [end, step, bricks] = upTo > top ? [upTo, 1, upTo - top] : [downTo, -1, bottom - downTo];
    for (let left = Math.min(bricks, MAX_BARS_A_MOVE); left > 0; left--)
      collector.push(candle, (end - step * left) * box, (end - step * (left - 1)) * box);
  },
  leastBars: (candle, before, box) => Math.floor(Math.abs(candle.close - before.close) / box) - 2,
};

/** The live candle makes no brick, only the outline of what it is on its way to. */
export function pushFormingBrick(collector: BarCollector, live: Candle): void {
  const { last } = collector;
  if (!last || (live.close <= last.high + TOLERANCE && live.close >= last.low - TOLERANCE)) return;
  const open = live.close > last.high ? last.high : last.low;
  collector.push(live, open, live.close, { tick_volume: live.tick_volume, forming: true });
}
