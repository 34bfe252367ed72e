import { allClosed, lotsLeft } from "../analysis/deals.ts";
import { orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { Deal, OpenRequest, PendingOrder, PendingType, Position } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import type { TradeGuard } from "./guard.ts";

/** A terminal may be so late to list an order that was answered, or a deal of it. */
export const LISTED_MS = 30_000;

type Asked = Pick<OpenRequest, "symbol" | "side" | "type" | "volume" | "price" | "sl" | "tp" | "comment">;

type Unknown = "price_current" | "profit" | "swap" | "time";

interface Entries {
  positions: Position[];
  orders: PendingOrder[];
}

/** As the terminal will list it. `at`: where an order at the market has entered. */
function entryOf(ticket: number, asked: Asked, magic: number, at: number): Position | PendingOrder {
  const { symbol, side, type, volume, price = 0, sl = 0, tp = 0, comment } = asked;
  const entry = { ticket, symbol, volume, sl, tp, magic, comment, own: true };
  if (type === "market") return positionOf({ ...entry, type: side, price_open: at });
  const kind = `${side}_${type}`.toUpperCase() as PendingType;
  return { ...entry, type: kind, price_open: price, time_setup: 0, time_expiration: 0 };
}

/** `deals`: those of the position, as far as they are listed. */
function positionOf(entry: Omit<Position, Unknown> | PendingOrder, deals: readonly Deal[] = []): Position {
  const { ticket, symbol, sl, tp, magic, comment } = entry;
  const { price = entry.price_open, time = 0 } = deals.find((deal) => deal.entry === "IN") ?? {};
  const volume = deals.length > 0 ? lotsLeft(deals) : entry.volume;
  const opened = { type: orderSide(entry.type), volume, price_open: price, price_current: price, time };
  return { ticket, symbol, sl, tp, magic, comment, own: true, ...opened, profit: 0, swap: 0 };
}

/** What this program has sent, until its terminal lists it as a position: it may do so some seconds late. */
export class UnlistedEntries {
  /** By their tickets. `until`: so long an order of which neither a list nor a deal tells may still come to be listed. */
  readonly #entries = new Map<number, { entry: Position | PendingOrder; until: number }>();
  readonly #guard: Pick<TradeGuard, "audit" | "broker" | "now" | "opts">;

  constructor(guard: Pick<TradeGuard, "audit" | "broker" | "now" | "opts">) {
    this.#guard = guard;
  }

  sent(ticket: number, asked: Asked, at = 0): void {
    const entry = entryOf(ticket, asked, this.#guard.opts.magic, at);
    this.#entries.set(ticket, { entry, until: this.#guard.now() + LISTED_MS });
  }

  cancelled(ticket: number): void {
    this.#entries.delete(ticket);
  }

  /** What may be there by now, listed or not; some of it may be over. */
  ticketsOf(isOne: (comment: string | undefined) => boolean): number[] {
    return [...this.#entries].flatMap(([ticket, { entry }]) => (isOne(entry.comment) ? ticket : []));
  }

  /** Those that are open or wait although they are on neither of these lists. */
  async besides({ positions, orders }: Entries): Promise<Entries> {
    // One that fills leaves its list at once, and may come to the other one late.
    for (const entry of orders) this.#entries.set(entry.ticket, { entry, until: 0 });
    for (const { ticket } of positions) this.#entries.delete(ticket);
    const waiting = new Set(orders.map(({ ticket }) => ticket));
    const missing = [...this.#entries].filter(([ticket]) => !waiting.has(ticket));
    const late: Entries = { positions: [], orders: [] };
    if (missing.length === 0) return late;
    const { audit, broker, opts } = this.#guard;
    const renumbered = audit.owed.renumbered(opts.accountKey ?? "");
    const deals = await broker.getHistory(HISTORY_DAYS);
    for (const [ticket, { entry, until }] of missing) {
      const own = deals.filter(({ position_id }) => position_id === ticket);
      // One that was listed and isn't any more, nor has filled, was cancelled.
      const isOver = () => !broker.isLoading() && (broker.wasWaiting(ticket) || this.#guard.now() >= until);
      // What an order had filled before the rest was cancelled may be listed under another ticket.
      const now = renumbered.find(({ first }) => first === ticket)?.now;
      const { volume = 0 } = positions.find((position) => position.ticket === now) ?? {};
      // On a netting account it has changed the position that was there.
      const hasJoined = () => broker.knownNetting() === true && !("time_setup" in entry);
      const isGone = own.length > 0 ? allClosed(own) || lotsLeft(own) <= volume + NOISE : hasJoined() || isOver();
      if (isGone) this.#entries.delete(ticket);
      else if (own.length > 0) late.positions.push(positionOf(entry, own));
      else if ("time_setup" in entry) late.orders.push(entry);
      else late.positions.push(entry);
    }
    return late;
  }
}
