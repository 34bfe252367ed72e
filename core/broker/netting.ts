import { isRecord } from "../../shared/is-record.ts";
import { groupBy } from "../analysis/group-by.ts";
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

  read(list: readonly Deal[]): void {
    if (this.found) return;
    const deals = list.filter((deal) => isRecord(deal) && deal.position_id > 0);
    const entries = groupBy(
      deals.filter(({ entry }) => entry === "IN"),
      ({ position_id }) => position_id,
    );
    const differ = (parts: readonly Deal[], markOf: (deal: Deal) => number | undefined) =>
      new Set(parts.map(markOf).filter(Number.isFinite)).size > 1;
    this.found =
      deals.some(({ entry }) => entry === "INOUT") ||
      [...entries.values()].some(
        (parts) =>
          differ(parts, ({ magic }) => magic) ||
          differ(parts, ({ order, ticket }) => order || this.#orders.get(ticket)),
      );
  }
}
