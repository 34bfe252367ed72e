import { onTick } from "../../../../shared/on-tick.ts";
import type { ChartGeometry } from "../geometry.ts";

/** A pointer this near to a wick's end is still on the candle. */
const SLACK_PX = 3;

/** What lies at a place of the price plot. */
export function placeAt(geo: ChartGeometry, x: number, y: number): { price: number; time: number; candle: boolean } {
  const bar = Math.round(geo.indexOfX(x));
  const candle = geo.candles[bar];
  const ends = candle ? [geo.y(candle.high), geo.y(candle.low)] : [];
  return {
    price: onTick(geo.priceOfY(y), geo.digits, geo.tickSize),
    time: Math.round(geo.timeOfIndex(bar)),
    candle: y >= Math.min(...ends) - SLACK_PX && y <= Math.max(...ends) + SLACK_PX,
  };
}
