import type { TradeLine } from "./trade-line.ts";

/** For tests: one price unit is one pixel, and 500 is at the top. */
export const yOf = (price: number) => 500 - price;

export const level = (owner: string, kind: "sl" | "tp", price: number): TradeLine => ({
  id: `${owner}:${kind}`,
  owner,
  kind,
  price,
  name: kind.toUpperCase(),
  label: kind.toUpperCase(),
  drag: true,
});

/** A position's entry, or with a type of two words a pending order. */
export function entry(owner: string, type: string, price: number, more?: Partial<TradeLine>): TradeLine {
  const common = { owner, type, price, label: type, volume: 0.1, own: true, ...more };
  return type.includes(" ")
    ? { id: `${owner}:price`, kind: "pending", drag: true, ...common }
    : { id: owner, kind: "entry", ...common };
}
