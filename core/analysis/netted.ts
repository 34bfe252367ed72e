import type { PendingType, Position, Side, SymbolInfo } from "../bridge/records.ts";
import { lostDistance } from "./lost-distance.ts";
import { directionOf, orderSide } from "./positions.ts";
import { exact } from "./sum.ts";

/** What an order's stop and target hold for. */
interface Filled {
  /** Of what is open already it is the side alone. */
  type: Side | PendingType;
  volume: number;
  /** NaN where that isn't known, or nothing has these levels. */
  price_open: number;
  swap: number;
}

/**
 * What has a waiting order's levels once it has filled. On a netting account it changes the one position of its symbol
 * (`held`): it adds to that, or turns it round with the lots that are left, or only takes lots off it.
 */
export function filledInto(
  { type, volume, price_open }: { type: PendingType; volume: number; price_open: number },
  held: Pick<Position, "type" | "volume" | "price_open" | "swap"> | undefined,
): Filled {
  if (!held) return { type, volume, price_open, swap: 0 };
  const side = orderSide(type);
  if (side !== held.type) {
    const left = Math.max(0, exact(volume - held.volume));
    return { type, volume: left, price_open: left > 0 ? price_open : Number.NaN, swap: 0 };
  }
  const whole = exact(held.volume + volume);
  const paid = held.price_open * held.volume + price_open * volume;
  return { type: side, volume: whole, price_open: paid / whole, swap: held.swap };
}

/** How far the price has gone in its favour at one of its levels. An order that opens by itself loses the spread at least. */
export function gainAt(
  { type, price_open }: Pick<Filled, "type" | "price_open">,
  kind: "sl" | "tp",
  level: number,
  quote: Pick<SymbolInfo, "bid" | "ask"> | null | undefined,
): number {
  const gain = (level - price_open) * directionOf(orderSide(type));
  const waits = type !== "BUY" && type !== "SELL";
  return kind === "sl" && waits && quote ? -lostDistance(-gain, quote) : gain;
}
