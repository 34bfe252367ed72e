import { closedByBroker, dealNet, inTimeOrder, isClosing, isTrade } from "../../analysis/deals.ts";
import { closedTradeSteps } from "../../analysis/performance/closed-trades.ts";
import { atOnce } from "../../analysis/steps.ts";
import { exact, sum } from "../../analysis/sum.ts";
import type { Deal, EaEvent } from "../../bridge/records.ts";
import type { AuditLog } from "../../store/audit.ts";
import { gridComment, gridIdOf } from "./grid-legs.ts";

/** The deals of all positions that the grid has opened. */
export function gridDeals(deals: readonly Deal[], gridId: unknown): Deal[] {
  const opened = deals.filter(
    ({ entry, comment, own }) => entry === "IN" && own !== false && gridIdOf(comment) === gridId,
  );
  const members = new Set(opened.map((deal) => deal.position_id));
  return deals.filter((deal) => isTrade(deal) && members.has(deal.position_id));
}

/** An expert closes a grid's positions, and cancels its orders, one after the other. */
export const STROKE_S = 10;

const isByExpert = (deal: Deal): boolean =>
  deal.reason === undefined ? !closedByBroker(deal) : deal.reason === "EXPERT";

/**
 * The deal that ended the grid, and what the expert's closing brought with it, by price and swap. What a stop or somebody
 * by hand closed just before doesn't count; none where the last position was closed so. `isFromHere`: the expert closed it
 * for this program, and not at the target.
 */
export function lastClosing(
  deals: readonly Deal[],
  gridId: number,
  isFromHere: (deal: Deal) => boolean = () => false,
): { last: Deal; profit: number } | undefined {
  const closings = inTimeOrder(gridDeals(deals, gridId).filter(isClosing));
  const last = closings.at(-1);
  if (!last || !isByExpert(last)) return undefined;
  const together = closings.filter(
    (deal) => isByExpert(deal) && deal.time >= last.time - STROKE_S && !isFromHere(deal),
  );
  return { last, profit: exact(sum(together, ({ profit, swap }) => profit + swap)) };
}

/**
 * What a grid has brought with all of its positions, also those that were closed before its target was reached, which the
 * expert doesn't count. None while the deals don't tell of every close.
 */
export function gridResult(deals: readonly Deal[], gridId: unknown): number | undefined {
  const own = gridDeals(deals, gridId);
  const open = sum(own, (deal) => (isClosing(deal) ? -deal.volume : deal.volume));
  return own.length > 0 && Math.abs(open) < 1e-9 ? exact(sum(own, dealNet)) : undefined;
}

/** What the closes of a grid have brought, with the part of the costs that falls on their lots; none if nothing has closed. */
export function closedResult(deals: readonly Deal[], gridId: number): number | undefined {
  const closes = atOnce(closedTradeSteps(gridDeals(deals, gridId)));
  return closes.length > 0 ? exact(sum(closes, ({ net }) => net)) : undefined;
}

/**
 * Adds to the event of a grid at its target what the whole grid has brought. While a part of it is open, what has closed so far
 * stands there instead of the profit that the expert told: a close may have been refused to it.
 */
export function withResult<Data extends Record<string, unknown>>(data: Data, deals: readonly Deal[]) {
  const grid_result = gridResult(deals, data.id);
  if (grid_result !== undefined) return { ...data, grid_result };
  const closed_so_far = closedResult(deals, Number(data.id));
  return closed_so_far === undefined ? data : { ...data, profit: undefined, closed_so_far };
}

/** Adds the symbol and side of the grid that reached its target: the expert tells only its id. */
export const withGridName = <Event extends EaEvent>(audit: AuditLog, event: Event, account: string): Event =>
  event.event === "basket" ? { ...audit.tradedAs(account, gridComment(Number(event.id))), ...event } : event;
