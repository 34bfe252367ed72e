import { dealNet, isClosing, isTrade } from "../../analysis/deals.ts";
import { exact, sum } from "../../analysis/sum.ts";
import type { Deal } from "../../bridge/records.ts";
import { gridIdOf } from "./grid-legs.ts";

/** The deals of all positions that the grid has opened. */
function dealsOf(deals: readonly Deal[], gridId: unknown): Deal[] {
  const opened = deals.filter(
    ({ entry, comment, own }) => entry === "IN" && own !== false && gridIdOf(comment) === gridId,
  );
  const members = new Set(opened.map((deal) => deal.position_id));
  return deals.filter((deal) => isTrade(deal) && members.has(deal.position_id));
}

/** An expert closes a grid's positions one after the other. */
const STROKE_S = 10;

/** What the grid's last positions brought as they were closed together, by their price and swap, and when. */
export function lastClosing(deals: readonly Deal[], gridId: number): { profit: number; time: number } | undefined {
  const closings = dealsOf(deals, gridId).filter(isClosing);
  if (closings.length === 0) return undefined;
  const time = Math.max(...closings.map((deal) => deal.time));
  const together = closings.filter((deal) => deal.time >= time - STROKE_S);
  return { profit: exact(sum(together, ({ profit, swap }) => profit + swap)), time };
}

/**
 * What a grid has brought with all of its positions, also those that were closed before its target was reached, which the
 * expert doesn't count. None while the deals don't tell of every close.
 */
export function gridResult(deals: readonly Deal[], gridId: unknown): number | undefined {
  const own = dealsOf(deals, gridId);
  const open = sum(own, (deal) => (isClosing(deal) ? -deal.volume : deal.volume));
  return own.length > 0 && Math.abs(open) < 1e-9 ? exact(sum(own, dealNet)) : undefined;
}
