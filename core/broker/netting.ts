import { isRecord } from "../../shared/is-record.ts";
import { inTimeOrder, isTrade } from "../analysis/deals.ts";
import type { Deal, Position, TradeReply } from "../bridge/records.ts";

/** Which order a position's entries are known to come from. */
interface Marks {
  magic?: number;
  order?: number;
}

/**
 * Finds out whether an account is a netting one, where the expert doesn't say so. There several orders build one position,
 * reduce it or turn it round. On a hedging account all entries of a position fill one order, maybe in parts, and two positions
 * of one symbol may be open at the same time.
 */
export class NettingSigns {
  /** Nothing while neither has shown. */
  isNetting: boolean | undefined;
  /** The program's own new orders. */
  readonly #opening = new Set<number>();
  /** The same, by the deals that filled them: not every expert names a deal's order. */
  readonly #orders = new Map<number, number>();

  sent({ deal, order }: Pick<TradeReply, "deal" | "order">): void {
    if (order) this.#opening.add(order);
    if (deal && order) this.#orders.set(deal, order);
  }

  listed(positions: readonly Position[]): void {
    const symbols = positions.flatMap((position) => (isRecord(position) && position.symbol) || []);
    if (new Set(symbols).size < symbols.length) this.isNetting ??= false;
  }

  /** One pass without lists by position: the whole history may have a hundred thousand deals. */
  read(list: readonly Deal[]): void {
    if (this.isNetting) return;
    const entries = new Map<number, Marks>();
    const isNetting = list.some((deal) => {
      if (!isRecord(deal) || !(deal.position_id > 0)) return false;
      if (deal.entry === "INOUT") return true;
      if (deal.entry === "OUT") {
        const order = deal.order || this.#orders.get(deal.ticket);
        return order !== undefined && order !== deal.position_id && this.#opening.has(order);
      }
      if (deal.entry !== "IN") return false;
      const known = entries.get(deal.position_id) ?? {};
      const marks = { magic: deal.magic, order: deal.order || this.#orders.get(deal.ticket) };
      entries.set(deal.position_id, { magic: known.magic ?? marks.magic, order: known.order ?? marks.order });
      return differ(known.magic, marks.magic) || differ(known.order, marks.order);
    });
    if (isNetting) this.isNetting = true;
    else if (this.isNetting === undefined && areBeside(list)) this.isNetting = false;
  }
}

/** Whether a position has deals from after the beginning of another one of its symbol. */
function areBeside(list: readonly Deal[]): boolean {
  const begun = new Set<number>();
  const latest = new Map<string, Deal>();
  return inTimeOrder(list.filter((deal) => isRecord(deal) && isTrade(deal))).some((deal) => {
    const { position_id: position, symbol, time } = deal;
    const last = latest.get(symbol);
    if (begun.has(position)) return last !== undefined && last.position_id !== position && time > last.time;
    begun.add(position);
    latest.set(symbol, deal);
    return false;
  });
}

const differ = (one: number | undefined, other: number | undefined): boolean =>
  Number.isFinite(one) && Number.isFinite(other) && one !== other;
