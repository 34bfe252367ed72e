import { useMemo, useState } from "react";
import { type ListedOrder, type ListedPosition, priceDigits } from "../closing/position-rules.ts";
import { useDigits } from "./panel/use-symbol-figures.ts";

const NONE: readonly never[] = [];

/** The decimals of each symbol's prices. Until its broker has told them, as many as have been seen since the list opened. */
export function usePriceDigits(positions: readonly ListedPosition[] = NONE, orders: readonly ListedOrder[] = NONE) {
  const [known, setKnown] = useState<ReadonlyMap<string, number>>(new Map());
  const digits = useMemo(() => priceDigits(priceDigits(known, positions), orders), [known, positions, orders]);
  if (digits !== known) setKnown(digits);
  const told = useDigits(useMemo(() => [...positions, ...orders], [positions, orders]));
  return useMemo(() => new Map([...digits, ...Object.entries(told)]) as ReadonlyMap<string, number>, [digits, told]);
}
