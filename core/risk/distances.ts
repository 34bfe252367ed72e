import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { midPrice } from "../analysis/positions.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { byAi, theCall } from "../call/call.ts";
import { fixed } from "./volume.ts";

type Given = Record<string, number | undefined>;

/**
 * As a part of the price. Whoever gives a longer distance has most likely counted it in points or pips; what is quoted in
 * tenths of pips moves less, and 20 pips of USDJPY would pass for a distance of 20 yen.
 */
const LONGEST = 0.5;
const LONGEST_IN_PIPS = 0.1;
/** From this part of the price on, a distance that may still be meant has most likely been counted in points. */
export const FAR = 0.02;
/** How many times the market's price, or what part of it, an AI may give as one; a stop loss lies nearer. */
const FARTHEST = 3;
const FARTHEST_STOP = 2;
/** The digits of quotes that have one more than a pip. */
const IN_TENTHS = [3, 5];

const isNear = (level: number, from: number, times: number) => level <= times * from && level * times >= from;

/** The distances that can't be meant in price: a stop that trails EURUSD by 20 would start at a price of 21. */
export function distanceProblems(info: SymbolInfo, distances: Given): Reason[] {
  const longest = IN_TENTHS.includes(info.digits) ? LONGEST_IN_PIPS : LONGEST;
  const isTooLong = (given: number, price: number) => given > longest * price;
  return problemsOf("distance_not_in_price", info, distances, isTooLong);
}

/** A stop of gold at a distance of 200, meant in points, would stand 200 dollars away and not 2. */
export const gridDistanceWarnings = (info: SymbolInfo, distances: Given): Reason[] =>
  problemsOf("grid_distance_far", info, distances, (given, price) => given > FAR * price);

/**
 * The levels of an AI that can't be meant as prices. A SELL of EURUSD with its stop "at 20 pips" would have none in truth,
 * since the price never comes to 20. What the user types stands before their eyes with its loss; but gold's "4,750" was
 * read as 4.75 where prices have three decimals, and that is refused to everybody.
 *
 * `entry`: to whose stop and target the levels belong. It may lie far from the market, and they with it.
 */
export function levelProblems(info: SymbolInfo, levels: Given, entry = 0): Reason[] {
  return problemsOf("level_not_a_price", info, levels, (given, price, field) => {
    const times = field.startsWith("sl") ? FARTHEST_STOP : FARTHEST;
    return byAi() ? !isNear(given, price, times) && !isNear(given, entry, times) : isNear(given * 1000, price, times);
  });
}

/**
 * Prices that no AI may give: a target of 48200 for gold at 4800, where the user most likely typed a digit too many, or a
 * stop of 30, which they meant in pips. They are told and not refused.
 */
export function farLevelWarnings(
  info: SymbolInfo,
  { price: waitsAt = 0, sl = 0, tp = 0 }: { price?: number; sl?: number; tp?: number },
  entry = 0,
): Reason[] {
  const now = midPrice(info);
  const isFar = (level: number, times: number) =>
    level > 0 && now > 0 && !isNear(level, now, times) && !isNear(level, entry, times);
  const price = fixed(now, info.digits);
  return [
    ...(waitsAt > 0 && now > 0 && !isNear(waitsAt, now, FARTHEST)
      ? [because("entry_far", { at: waitsAt, price })]
      : []),
    ...(isFar(sl, FARTHEST_STOP) ? [because("stop_far", { sl, price })] : []),
    ...(isFar(tp, FARTHEST) ? [because("target_far", { tp, price })] : []),
  ];
}

/** For tools that make no preview: they would answer figures that mean nothing, or keep an alert that never fires. */
export function refuseStray(info: SymbolInfo, levels: Given, distances: Given = {}, entry = 0): void {
  const problems = [...levelProblems(info, levels, entry), ...distanceProblems(info, distances)];
  if (problems.length > 0) throw new Refusal(problems);
}

/**
 * The rules of an AI that would set in beyond the target, where the position is closed before: a break-even "at 500
 * points", as if that were a distance in price. `away`: from the entry to the farthest target; 0 for none. A desk's plan
 * may have lost its last targets to a small account, and goes out all the same.
 */
export function unreachedProblems({ digits }: SymbolInfo, away: number, distances: Given): Reason[] {
  if (theCall().by.kind !== "ai" || !(away > 0)) return [];
  return Object.entries(distances).flatMap(([field, given]) =>
    given && given >= away ? [because("beyond_target", { field, given, away: fixed(away, digits) })] : [],
  );
}

function problemsOf(
  code: "distance_not_in_price" | "grid_distance_far" | "level_not_a_price",
  info: SymbolInfo,
  numbers: Given,
  isWrong: (given: number, price: number, field: string) => boolean,
): Reason[] {
  const { symbol, digits, point } = info;
  const price = midPrice(info);
  return Object.entries(numbers).flatMap(([field, given]) => {
    if (!given || !(price > 0) || !isWrong(given, price, field)) return [];
    const points = fixed(given * point, digits);
    const pips = IN_TENTHS.includes(digits) ? fixed(given * point * 10, digits) : undefined;
    return [because(code, { field, given, symbol, price: fixed(price, digits), points, pips })];
  });
}
