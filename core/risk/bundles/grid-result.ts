import { dealNet, isClosing, isTrade } from "../../analysis/deals.ts";
import { exact, sum } from "../../analysis/sum.ts";
import type { Deal } from "../../bridge/records.ts";
import { gridIdOf } from "./grid-legs.ts";

/**
 * What a grid has brought with all of its positions, also those that were closed before its target was reached, which the
 * expert doesn't count. None while the deals don't tell of every close.
 */
export function gridResult(deals: readonly Deal[], gridId: unknown): number | undefined {
  const opened = deals.filter(
    ({ entry, comment, own }) => entry === "IN" && own !== false && gridIdOf(comment) === gridId,
  );
  const members = new Set(opened.map((deal) => deal.position_id));
  const own = deals.filter((deal) => isTrade(deal) && members.has(deal.position_id));
  const open = sum(own, (deal) => (isClosing(deal) ? -deal.volume : deal.volume));
  return own.length > 0 && Math.abs(open) < 1e-9 ? exact(sum(own, dealNet)) : undefined;
}
