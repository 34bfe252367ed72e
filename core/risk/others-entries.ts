import type { SentOrder } from "../../shared/orders.ts";
import { orderSide } from "../analysis/positions.ts";
import type { OrderType, PendingOrder, Position } from "../bridge/records.ts";
import { isOfLine } from "../broker/line.ts";
import { Turns } from "../desks/turns.ts";
import { openedOrder } from "./also-sent.ts";
import type { TradeGuard } from "./guard.ts";
import { assistantEntries } from "./ownership.ts";

/** What others, such as its user in MT5, open and place on an account. No event tells of an order that waits. */
export class OthersEntries {
  readonly #tell: (order: SentOrder) => void;
  #seen: Set<number> | undefined;

  /** `tell` hears of each once, as it comes. */
  constructor(tell: (order: SentOrder) => void) {
    this.#tell = tell;
  }

  /** All that others have now. What the first list holds was there before, and an order that fills keeps its number. */
  see(entries: readonly (Position | PendingOrder)[]): void {
    const seen = this.#seen;
    this.#seen = new Set([...(seen ?? []), ...entries.map(({ ticket }) => ticket)]);
    for (const entry of entries) if (seen && !seen.has(entry.ticket)) this.#tell(orderOf(entry));
  }
}

function orderOf(entry: Position | PendingOrder): SentOrder {
  const { ticket, symbol, volume } = entry;
  const side = orderSide(entry.type);
  if (!("time_setup" in entry)) return openedOrder({ side, type: "market", volume }, symbol, String(ticket));
  const type = entry.type.slice(side.length + 1).toLowerCase() as OrderType;
  return openedOrder({ side, type, volume, price: entry.price_open }, symbol, String(ticket));
}

const turns = new Turns<TradeGuard>();

/** While a new order waits for its yes, whoever is to answer hears of what others do meanwhile: it may be the same one. */
export function lookForOthers(guard: TradeGuard): Promise<void> {
  return turns.take(guard, async () => {
    if (guard.previews.newOrders().every((preview) => guard.expired(preview))) return;
    await assistantEntries(guard, guard.broker).catch((error) => {
      if (!isOfLine(error)) throw error;
    });
  });
}

/**
 * Right before an AI's yes goes on: its user may have opened the same in MT5 a moment ago. What can't be read now, the checks
 * of the order refuse.
 */
export async function lookForOthersNow(guard: TradeGuard): Promise<void> {
  await guard.broker.prime({});
  await assistantEntries(guard, guard.broker).catch(() => {});
}
