import type { PendingOrder, PendingType, Position, Side, SymbolInfo } from "../bridge/records.ts";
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
  held: Pick<Position, "type" | "volume" | "price_open" | "swap"> | null | undefined,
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

/** A netting account's one position of a symbol; null where nothing is open. */
type Netted = Pick<Position, "ticket" | "type" | "volume" | "price_open" | "swap" | "sl" | "tp"> | null;
type Waiting = Pick<PendingOrder, "ticket" | "symbol" | "type" | "volume" | "price_open" | "sl" | "tp">;

/** Where the price must go for the order to fill, or to reach its trigger. */
const wayTo = ({ type }: Pick<Waiting, "type">): number =>
  directionOf(orderSide(type)) * (type === "BUY_LIMIT" || type === "SELL_LIMIT" ? -1 : 1);

/**
 * What a waiting order finds open where the price goes straight to it: on the way the position (`held`) may close at its stop or
 * target, and the orders that wait nearer fill. A stop-limit order there doesn't: the price would have to turn. Nothing on a
 * hedging account, where `held` is undefined.
 */
export function heldOnArrival(order: Waiting, held: Netted | undefined, orders: readonly Waiting[]): Netted {
  if (held === undefined) return null;
  const way = wayTo(order);
  const isPassed = (other: Waiting) =>
    other.symbol === order.symbol &&
    other.ticket !== order.ticket &&
    !other.type.endsWith("STOP_LIMIT") &&
    wayTo(other) === way &&
    (order.price_open - other.price_open) * way > 0;
  const passed = orders.filter(isPassed).sort((one, other) => (one.price_open - other.price_open) * way);
  let open = held;
  for (const next of [...passed, order]) {
    const level = open && (directionOf(open.type) === way ? open.tp : open.sl);
    if (level && (next.price_open - level) * way >= 0) open = null;
    if (next !== order) open = leftBy(next, open);
  }
  return open;
}

/** What is open once the order has filled. One that only takes lots off the position leaves its levels. */
function leftBy(order: Waiting, held: Netted): Netted {
  const { volume, price_open, swap } = filledInto(order, held);
  const { sl, tp } = order;
  const type = orderSide(order.type);
  const ticket = held?.type === type ? held.ticket : order.ticket;
  if (volume > 0) return { ticket, type, volume, price_open, swap, sl, tp };
  const left = held ? exact(held.volume - order.volume) : 0;
  return held && left > 0 ? { ...held, volume: left, swap: (held.swap * left) / held.volume } : null;
}

/**
 * Whether a waiting order brings its own levels to a netting account's open position: it adds to that or turns it round, before
 * the price has closed it.
 */
export function replacesLevels(order: Waiting, held: Netted, orders: readonly Waiting[]): boolean {
  const found = heldOnArrival(order, held, orders);
  return found !== null && found.ticket === held?.ticket && filledInto(order, found).volume > 0;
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
