import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { midPrice } from "../analysis/positions.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { fixed } from "./volume.ts";

/** As a part of the price. Whoever gives a longer distance has most likely counted it in points or pips. */
const LONGEST = 0.5;
/** The digits of quotes that have one more than a pip. */
const IN_TENTHS = [3, 5];

/** The distances that can't be meant in price: a stop that trails EURUSD by 20 would start at a price of 21. */
export function distanceProblems(info: SymbolInfo, distances: Record<string, number | undefined>): Reason[] {
  const { symbol, digits, point } = info;
  const price = midPrice(info);
  return Object.entries(distances).flatMap(([field, given = 0]) => {
    if (!(price > 0 && given > LONGEST * price)) return [];
    const points = fixed(given * point, digits);
    const pips = IN_TENTHS.includes(digits) ? fixed(given * point * 10, digits) : undefined;
    return [because("distance_not_in_price", { field, given, symbol, price: fixed(price, digits), points, pips })];
  });
}
