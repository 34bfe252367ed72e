import type { Candle } from "../../core/studies/records.ts";
import { secondsOfTime } from "../base/chart/candle-time.ts";

/** The candles with the last one closing at the bid; the very same list when it does already. */
function withBid(candles: readonly Candle[], bid: number): readonly Candle[] {
  const last = candles.at(-1);
  if (!last || (last.close === bid && last.high >= bid && last.low <= bid)) return candles;
  return candles.with(-1, { ...last, close: bid, high: Math.max(last.high, bid), low: Math.min(last.low, bid) });
}

/** Whether the last candle has ended at `now` (seconds on the broker's clock), so that a new price isn't part of it. */
export function lastIsOver(candles: readonly Candle[], now: number, barEnd: (start: number) => number): boolean {
  const last = candles.at(-1);
  return last !== undefined && now >= barEnd(secondsOfTime(last.time));
}

/**
 * Lets the last of these candles follow the bid until the next poll. Each bid is added to what earlier bids made of the
 * candle, so a wick never disappears. `isOver`: the last candle has ended and takes no more bids.
 */
export function followBid(polled: readonly Candle[]): (bid: number | undefined, isOver?: boolean) => readonly Candle[] {
  let live = polled;
  return (bid, isOver = false) => {
    if (bid === undefined) live = polled;
    else if (!isOver) live = withBid(live, bid);
    return live;
  };
}
