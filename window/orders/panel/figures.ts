import { type MoneyFacts, moneyPerPriceAt } from "../../../core/analysis/money-per-price.ts";
import { round } from "../../../core/analysis/round.ts";
import { exact, sum } from "../../../core/analysis/sum.ts";
import { PROFIT_FILTERS, profitSum } from "../../closing/close-ask.ts";
import type { ListedPosition } from "../../closing/position-rules.ts";

/**
 * What the position would make at this level, with the swap that it was charged so far. `worth` tells what a
 * move makes; without it the position's own profit does, once that is large enough not to be mostly rounding.
 */
export function levelResultOf(
  position: ListedPosition,
  level: number,
  worth: MoneyFacts | undefined,
  currency: string,
): number | undefined {
  const { type, volume, price_open, price_current, countedSwap = 0 } = position;
  const profit = position.profit - countedSwap;
  if (!(level > 0)) return undefined;
  const direction = type === "BUY" ? 1 : -1;
  const move = (level - price_open) * direction;
  if (worth) return round(exact(move * moneyPerPriceAt(level, worth, currency, volume) + countedSwap));
  if (!(price_current > 0) || price_current === price_open || !(Math.abs(profit) >= 1)) return undefined;
  return round(exact((profit / ((price_current - price_open) * direction)) * move + countedSwap));
}

/** A sum is none where no position has a result at that level. */
export function levelSums(
  shown: readonly ListedPosition[],
  worths: Readonly<Partial<Record<string, MoneyFacts>>>,
  currency: string,
) {
  const sumAt = (level: "sl" | "tp") => {
    const results = shown.flatMap((one) => levelResultOf(one, one[level], worths[one.symbol], currency) ?? []);
    return results.length > 0 ? round(sum(results, (result) => result)) : undefined;
  };
  return { sl: sumAt("sl"), tp: sumAt("tp"), withoutSl: shown.filter(({ sl }) => !(sl > 0)).length };
}

/** Of the shown positions, without those that have just closed. */
export function listFigures(
  shown: readonly ListedPosition[],
  closed: ReadonlySet<number>,
  can: (position: ListedPosition) => boolean,
) {
  const open = shown.filter(({ ticket }) => !closed.has(ticket));
  const closable = open.filter(can);
  return {
    floating: round(profitSum(open)),
    closable,
    winners: closable.filter(({ profit }) => profit > 0),
    losing: closable.filter(PROFIT_FILTERS.lose).length,
    locked: open.length - closable.length,
  };
}
