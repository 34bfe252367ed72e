import { useMemo, useState } from "react";
import { type ListedOrder, type ListedPosition, priceDigits } from "../closing/position-rules.ts";

/** The decimals of each symbol's prices, as far as they have been seen since the list opened. */
export function usePriceDigits(positions: readonly ListedPosition[] = [], orders: readonly ListedOrder[] = []) {
  const [known, setKnown] = useState<ReadonlyMap<string, number>>(new Map());
  const digits = useMemo(() => priceDigits(priceDigits(known, positions), orders), [known, positions, orders]);
  if (digits !== known) setKnown(digits);
  return digits;
}
