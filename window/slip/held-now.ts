import { exact, sum } from "../../core/analysis/sum.ts";
import type { HeldOrders } from "../../shared/refusals/orders.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { SlipPendingOrder, SlipPosition, SlipPreview } from "./preview.ts";

type Position = Pick<SlipPosition, "ticket" | "type" | "symbol" | "volume">;
type Order = Pick<SlipPendingOrder, "ticket" | "type" | "symbol" | "volume" | "price_open">;

/**
 * What a new order's preview tells of its symbol's other orders, as they are by now: what has closed since is held no more,
 * and the order may go against a position that wasn't there yet. Whoever meant to hedge one reads that it has closed.
 */
export function heldNow(
  { about, legs, why = [] }: Pick<SlipPreview, "about" | "legs" | "why">,
  positions: readonly Position[],
  orders: readonly Order[],
): readonly Reason[] {
  const { symbol, side } = about;
  // The first order of a grid may open at the market.
  const { type } = legs?.[0] ?? about;
  const opposite = positions.filter((open) => open.symbol === symbol && open.type !== side);
  const facts = {
    symbol,
    held: side === "BUY" ? "SELL" : "BUY",
    volume: exact(sum(opposite, (one) => one.volume)),
    ...(why.some(({ code }) => code === "netting_untold") && { untold: true }),
  } as const;
  const against =
    type === "market"
      ? because("opposite_held", facts)
      : because("opposite_filled", { ...facts, level: type === "limit" ? "TP" : "SL" });
  const told = why.some(({ code }) => code === against.code) ? why : [...why, against];
  return told.flatMap((reason) => {
    switch (reason.code) {
      case against.code: {
        const { volume } = reason.facts as typeof facts;
        const left = facts.volume;
        const closed = left < volume ? [because("opposite_closed", { ...facts, volume, left })] : [];
        return left > 0 ? [...closed, against] : closed;
      }
      case "opposite_waits": {
        const { waits, price } = reason.facts as { waits: string; price: number };
        const isThere = orders.some(
          (order) => order.symbol === symbol && order.type.startsWith(waits) && order.price_open === price,
        );
        return isThere ? reason : [];
      }
      case "adds_to_recent":
      case "adds_to_held": {
        const told = reason.facts as Record<"orders" | "before", readonly HeldOrders[] | undefined>;
        const [left, before] = [told.orders, told.before].map((groups = []) =>
          stillThere(
            groups.flatMap(({ tickets }) => tickets),
            positions,
            orders,
          ),
        );
        const open = [...(told.orders ?? []), ...(told.before ?? [])].filter(({ type }) => type === side);
        const closed = reopened({ symbol, side: side as "BUY" | "SELL" }, open, positions);
        if (left.length > 0) {
          return [because(reason.code, { symbol, orders: left, ...(before.length > 0 && { before }) }), ...closed];
        }
        return [...(before.length > 0 ? [because("adds_to_held", { symbol, orders: before })] : []), ...closed];
      }
      default:
        return reason;
    }
  });
}

/** The order was to add to these positions, and some have closed since. */
function reopened(
  order: { symbol: string; side: "BUY" | "SELL" },
  told: readonly HeldOrders[],
  positions: readonly Position[],
): Reason[] {
  const before = told.flatMap(({ tickets }) => tickets);
  const left = positions.filter(({ ticket }) => before.includes(ticket));
  const tickets = before.filter((ticket) => !left.some((open) => open.ticket === ticket));
  if (tickets.length === 0) return [];
  const volume = exact(sum(told, (one) => one.volume) - sum(left, (one) => one.volume));
  return [because("reopens_closed", { ...order, volume, tickets })];
}

/** A waiting order that has filled is a position of its number. */
function stillThere(
  tickets: readonly number[],
  positions: readonly Position[],
  orders: readonly Order[],
): readonly HeldOrders[] {
  const entries = [...positions, ...orders].filter(({ ticket }) => tickets.includes(ticket));
  return [...new Set(entries.map(({ type }) => type))].map((type) => {
    const alike = entries.filter((entry) => entry.type === type);
    return {
      type,
      volume: exact(sum(alike, ({ volume }) => volume)),
      tickets: alike.map(({ ticket }) => ticket),
      prices: orders.filter((order) => alike.includes(order)).map(({ price_open }) => price_open),
    };
  });
}
