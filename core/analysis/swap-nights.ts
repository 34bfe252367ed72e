import type { Deal, Position } from "../bridge/records.ts";
import { isTrade } from "./deals.ts";
import { DAY, weekdayOf } from "./performance/days.ts";
import { eachInSteps, type Steps } from "./steps.ts";

/** What the end of a day has charged (below 0) or paid for all that was open of a symbol. */
export interface NightSwap {
  time: number;
  symbol: string;
  swap: number;
}

export interface SwapNights {
  /** Oldest first. */
  nights: NightSwap[];
  /** The closing deals whose swap is in these nights. */
  charged: ReadonlySet<Deal>;
}

/**
 * A terminal tells only how much swap a position has come to, not when. It is shared out among the position's nights as most
 * brokers charge it: on Wednesdays for the weekend, too, unless the symbol is also traded then.
 *
 * `deals` are in their order. What is open has come to its swap by `now`.
 */
export function* swapNights(
  deals: readonly Deal[],
  positions: readonly Position[],
  now: number,
  isOpenAtWeekends: (symbol: string) => boolean,
): Steps<SwapNights> {
  const bySymbol = new Map<string, Map<number, number>>();
  const share = (symbol: string, from: number, to: number, swap: number): boolean => {
    const weight = isOpenAtWeekends(symbol) ? () => 1 : nightsCharged;
    const held: number[] = [];
    let weights = 0;
    for (let time = (Math.floor(from / DAY) + 1) * DAY; time <= to; time += DAY) {
      held.push(time);
      weights += weight(time);
    }
    if (weights === 0) return false;
    const nights = bySymbol.get(symbol) ?? new Map<number, number>();
    bySymbol.set(symbol, nights);
    for (const time of held) nights.set(time, (nights.get(time) ?? 0) + (swap * weight(time)) / weights);
    return true;
  };

  const opened = new Map<number, number>();
  const charged = new Set<Deal>();
  yield* eachInSteps(deals, (deal) => {
    if (!isTrade(deal)) return;
    const { position_id: id, symbol, entry, time, swap } = deal;
    const since = opened.get(id);
    if (swap && since !== undefined && share(symbol, since, time, swap)) charged.add(deal);
    if (entry === "INOUT" || (entry === "IN" && since === undefined)) opened.set(id, time);
  });
  for (const { symbol, time, swap } of positions) if (swap) share(symbol, time, now, swap);

  const nights = [...bySymbol].flatMap(([symbol, all]) => [...all].map(([time, swap]) => ({ time, symbol, swap })));
  return { nights: nights.sort((a, b) => a.time - b.time), charged };
}

/** For how many nights the day is charged that ends at this midnight. */
function nightsCharged(midnight: number): number {
  const day = weekdayOf(midnight - 1);
  if (day === 0 || day === 6) return 0;
  return day === 3 ? 3 : 1;
}
