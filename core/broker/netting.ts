import { isRecord } from "../../shared/is-record.ts";
import type { Deal, TradeReply } from "../bridge/records.ts";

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
    const firsts = new Map<number, Deal>();
    this.found = list.some((deal) => {
      if (!isRecord(deal) || !(deal.position_id > 0)) return false;
      if (deal.entry === "INOUT") return true;
      if (deal.entry !== "IN") return false;
      const first = firsts.get(deal.position_id);
      if (!first) firsts.set(deal.position_id, deal);
      return first !== undefined && this.#isOfAnotherOrder(first, deal);
    });
  }

  #isOfAnotherOrder(a: Deal, b: Deal): boolean {
    const differ = (one: number | undefined, other: number | undefined) =>
      Number.isFinite(one) && Number.isFinite(other) && one !== other;
    const orderOf = ({ order, ticket }: Deal) => order || this.#orders.get(ticket);
    return differ(a.magic, b.magic) || differ(orderOf(a), orderOf(b));
  }
}
