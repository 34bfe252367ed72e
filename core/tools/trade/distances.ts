import { refuse } from "../../../shared/refusals/refusals.ts";
import { midPrice } from "../../analysis/positions.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { fixed } from "../../risk/volume.ts";

/** Of the price. Whoever gives a longer distance has most likely counted it in points or pips. */
const LONGEST = 0.5;
/** Quotes with a digit more than a pip has. */
const IN_TENTHS = [3, 5];

/** Refuses distances that can't be meant in price: a stop that trails EURUSD by 20 would start at a price of 21. */
export function checkDistances(info: SymbolInfo, distances: Record<string, number | undefined>): void {
  const { symbol, digits, point } = info;
  const price = midPrice(info);
  for (const [field, given = 0] of Object.entries(distances)) {
    if (!(price > 0 && given > LONGEST * price)) continue;
    throw refuse("distance_not_in_price", {
      ...{ field, given, symbol, price: fixed(price, digits) },
      points: fixed(given * point, digits),
      ...(IN_TENTHS.includes(digits) && { pips: fixed(given * point * 10, digits) }),
    });
  }
}
