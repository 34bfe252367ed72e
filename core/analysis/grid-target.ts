import type { PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { directionOf, floatingOf, lotsOf, orderSide, referencePrice } from "./positions.ts";
import { orNaN, round } from "./round.ts";
import { exact, sum } from "./sum.ts";

/** `profit` includes swap, as the expert counts it. */
type Member = Pick<Position, "ticket" | "volume" | "profit">;

/**
 * Where a grid stands once so many lots of each of its positions are closed; nothing where none is, or none stays open. The
 * expert counts what is open alone: without a losing position the rest may be above the grid's total target at once.
 */
export function restOfGrid(positions: readonly Member[], closing: ReadonlyMap<number, number>): number | undefined {
  if (!positions.some(({ ticket }) => closing.has(ticket))) return undefined;
  const stays = ({ ticket, volume }: Member) => Math.max(0, 1 - (closing.get(ticket) ?? 0) / volume);
  const rest = positions.filter((position) => stays(position) > 1e-9);
  return rest.length > 0 ? round(sum(rest, (position) => orNaN(position.profit) * stays(position))) : undefined;
}

/** A grid that closes as a whole once its open positions have made so much together. */
export interface GridTarget {
  /** What closes with it. */
  tickets: readonly number[];
  target: number;
}

type Waiting = Pick<PendingOrder, "ticket" | "type" | "volume" | "price_open" | "tp">;

/**
 * The same positions and orders with the price at which their grid reaches its target as their take profit. What the price
 * would fill only beyond that is cancelled by then, and left out.
 */
export function closedAtTarget<Order extends Waiting>(
  held: { positions: Position[]; orders: Order[] },
  { tickets, target }: GridTarget,
  quote: Pick<SymbolInfo, "bid" | "ask">,
  valuePerPoint: number,
): typeof held {
  const isMember = ({ ticket }: { ticket: number }) => tickets.includes(ticket);
  const open = held.positions.filter(isMember);
  const waiting = held.orders.filter(isMember);
  const [first] = [...open, ...waiting];
  if (!first) return held;
  const direction = directionOf(orderSide(first.type));
  const now = referencePrice(quote, direction);
  const ahead = (price: number) => (price - now) * direction;
  let lots = lotsOf(open);
  let missing = target - sum(open, floatingOf);
  const reach = () => missing / (lots * valuePerPoint);
  const onTheWay = waiting.filter(({ price_open }) => ahead(price_open) > 0);
  for (const { price_open, volume } of onTheWay.sort((a, b) => ahead(a.price_open) - ahead(b.price_open))) {
    if (reach() <= ahead(price_open)) break;
    missing += volume * ahead(price_open) * valuePerPoint;
    lots += volume;
  }
  const distance = reach();
  if (!(distance > 0 && Number.isFinite(distance))) return held;
  const end = exact(now + direction * distance);
  const close = <Entry extends { ticket: number; tp: number }>(entry: Entry): Entry =>
    isMember(entry) && !(entry.tp > 0 && ahead(entry.tp) < distance) ? { ...entry, tp: end } : entry;
  const isCancelled = (order: Order) => isMember(order) && ahead(order.price_open) >= distance;
  return {
    positions: held.positions.map(close),
    orders: held.orders.filter((order) => !isCancelled(order)).map(close),
  };
}
