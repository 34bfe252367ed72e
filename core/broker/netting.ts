import { isRecord } from "../../shared/is-record.ts";
import type { Deal, TradeReply } from "../bridge/records.ts";

/** Which order a position's entries are known to come from. */
interface Marks {
  magic?: number;
  order?: number;
}

/**
 * Finds out from its deals that an account is a netting one, where the expert doesn't say so. There several orders build
 * one position, or turn it round. On a hedging account all entries of a position fill one order, maybe in parts.
 */
export class NettingSigns {
  found = false;
  /** The program's own orders, by the deals that filled them: not every expert names a deal's order. */
  readonly #orders = new Map<number, number>();

  sent({ deal, order }: TradeReply): void {
    if (deal && order) this.#orders.set(deal, order);
  }

  /** One pass without lists by position: the whole history may have a hundred thousand deals. */
  read(list: readonly Deal[]): void {
    if (this.found) return;
    const entries = new Map<number, Marks>();
    this.found = list.some((deal) => {
      if (!isRecord(deal) || !(deal.position_id > 0)) return false;
      if (deal.entry === "INOUT") return true;
      if (deal.entry !== "IN") return false;
      const known = entries.get(deal.position_id) ?? {};
      const marks = { magic: deal.magic, order: deal.order || this.#orders.get(deal.ticket) };
      entries.set(deal.position_id, { magic: known.magic ?? marks.magic, order: known.order ?? marks.order });
      return differ(known.magic, marks.magic) || differ(known.order, marks.order);
    });
  }
}

const differ = (one: number | undefined, other: number | undefined): boolean =>
  Number.isFinite(one) && Number.isFinite(other) && one !== other;
