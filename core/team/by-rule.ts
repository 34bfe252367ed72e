import { loosens } from "../analysis/changed-since.ts";
import type { Position } from "../bridge/records.ts";
import { pricesSince } from "../broker/prices-since.ts";
import { toldRules, wantedStop } from "../risk/auto-stops.ts";
import type { Job } from "./job.ts";
import { type PlannedCase, samePrice } from "./readings.ts";

/**
 * Whether the expert can have moved these stops to where they stand: its rule never brings one nearer than the best price
 * since the opening allows. What can't be told counts as the rule's, as the team would otherwise leave a case that is its own.
 */
export async function canBeByRule(job: Job, one: PlannedCase, positions: readonly Position[]): Promise<boolean> {
  const opened = Math.min(...positions.map(({ time }) => time));
  const prices = await pricesSince(job, one.symbol, opened);
  const held = await toldRules(job.guard);
  if (!prices || !held) return true;
  const { breakeven_at = 0, trail_distance = 0 } = one.plan;
  const planned = { be_trigger: breakeven_at, be_offset: 0, trail: trail_distance };
  return positions.every((position) => {
    const { ticket, type, sl, price_current } = position;
    // The candles tell the bids. An ask, which a sell's rule goes by, is never lower.
    const best =
      type === "BUY"
        ? Math.max(price_current, ...prices.map(({ high }) => high))
        : Math.min(price_current, ...prices.map(({ low }) => low));
    // Its user may have given it another rule. The expert may have lost the planned one, but not before it was set.
    const own = held.filter((rule) => rule.ticket === ticket);
    return [...(one.hand.ruled?.includes(ticket) ? [planned] : []), ...own].some((rule) => {
      const nearest = wantedStop(rule, position, best, 0);
      return nearest !== undefined && (samePrice(one, sl, nearest) || loosens({ type, sl: nearest }, sl));
    });
  });
}
