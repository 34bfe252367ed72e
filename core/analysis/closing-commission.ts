import type { Position } from "../bridge/records.ts";
import { groupBy } from "./group-by.ts";
import { lotsOf } from "./positions.ts";
import { round } from "./round.ts";
import { sum } from "./sum.ts";

/** What the result of a close leaves out. */
export interface ClosingCommission {
  /** From opening to closing, of the symbols for which it is known; absent where the broker takes nothing. */
  commission?: number;
  /** The others, on an account that is charged commission. */
  commission_not_known_for?: readonly string[];
}

/** `perLot`: what a lot of a symbol last cost; undefined where nobody knows. `isCharged`: some trade of the account was. */
export function closingCommission(
  closing: readonly Pick<Position, "symbol" | "volume">[],
  perLot: (symbol: string) => number | undefined,
  isCharged: boolean,
): ClosingCommission {
  const bySymbol = [...groupBy(closing, ({ symbol }) => symbol)].map(([symbol, ofOne]) => {
    return { symbol, lots: lotsOf(ofOne), cost: perLot(symbol) };
  });
  const commission = round(sum(bySymbol, ({ lots, cost = 0 }) => lots * cost));
  const unknown = bySymbol.filter(({ cost }) => cost === undefined).map(({ symbol }) => symbol);
  return {
    ...(commission > 0 && { commission }),
    ...(isCharged && unknown.length > 0 && { commission_not_known_for: unknown }),
  };
}
