import type { TeamCase, TeamExecution, TeamPlan } from "../../shared/team.ts";
import { moneyPerPrice } from "../analysis/money-per-price.ts";
import { directionOf, lotsOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { dealResult } from "../desks/deal-result.ts";
import { fixed } from "../risk/volume.ts";

export type PlannedCase = TeamCase & { plan: TeamPlan };

/** A case whose order has reached the broker. */
export type SentCase = PlannedCase & { execution: TeamExecution };

export const atBroker = (one: TeamCase): one is SentCase =>
  (one.status === "waiting_entry" || one.status === "active") && one.plan !== null && one.execution !== null;

export const holds = (one: TeamCase, ticket: number): boolean =>
  atBroker(one) && one.execution.tickets.includes(ticket);

/** Whether the expert is to move the stops of the plan's positions. */
export const hasRule = ({ breakeven_at, trail_distance }: TeamPlan): boolean => Boolean(breakeven_at || trail_distance);

/** Whether a price is the planned one, as the broker rounds it. One that can't be read counts as unchanged. */
const samePrice = ({ hand }: TeamCase, price: number, planned: number) =>
  !(Math.abs(price - planned) > Math.max(0.00001 * planned, (hand.tick_size ?? 0) / 2) + NOISE);

const isAmong = (one: TeamCase, price: number, planned: readonly number[]) =>
  planned.some((level) => samePrice(one, price, level));

export const userMovedOrder = (one: SentCase, orders: readonly PendingOrder[]): boolean =>
  orders.some(
    ({ price_open, sl, tp }) =>
      !samePrice(one, price_open, one.plan.entry_from) ||
      !samePrice(one, sl, one.plan.sl) ||
      !isAmong(one, tp, one.plan.tps),
  );

/** Whether the expert's rule can have put the stop here: break-even at the entry, trailing from there on. */
function isByRule(one: PlannedCase, { sl, price_open }: Position): boolean {
  const { trail_distance, side } = one.plan;
  if (samePrice(one, sl, price_open)) return hasRule(one.plan);
  return sl > 0 && Boolean(trail_distance) && (sl - price_open) * directionOf(side) > 0;
}

/** `isMoved` tells whether its user has sent a change of this ticket's levels, wherever they now stand. */
export function userChangedPosition(
  one: PlannedCase,
  positions: readonly Position[],
  isMoved: (ticket: number) => boolean,
): boolean {
  const { plan, hand } = one;
  const stops = [plan.sl, ...(hand.stops ?? [])];
  return positions.some((position) => {
    const { ticket, sl, tp } = position;
    const isUnset = (level: number) => level === 0 && hand.unset?.includes(ticket);
    return (
      !(isUnset(tp) || isAmong(one, tp, plan.tps)) ||
      !(isUnset(sl) || isAmong(one, sl, stops) || isByRule(one, position)) ||
      isMoved(ticket)
    );
  });
}

const isEntry = ({ entry }: Deal) => entry === "IN";

/** Whether these deals close all that they opened. */
export function allClosed(deals: readonly Deal[]): boolean {
  const exits = deals.filter((deal) => !isEntry(deal));
  return exits.length > 0 && lotsOf(exits) >= lotsOf(deals.filter(isEntry)) - NOISE;
}

/** What has filled, its money, and what that is in multiples of the money that the filled orders put at risk. */
export function resultOf({ plan, execution }: SentCase, deals: readonly Deal[], info: SymbolInfo | undefined) {
  const money = dealResult(deals);
  const entries = deals.filter(isEntry);
  const lot = lotsOf(entries) || execution.lot;
  if (!allClosed(deals) || !Number.isFinite(money)) return { lot, profit: null, r: null };
  const fills = entries.length > 0 ? entries : [{ volume: execution.lot, price: execution.price ?? plan.entry_from }];
  const distance = sum(fills, ({ volume, price }) => volume * Math.abs(price - plan.sl));
  const risked = info ? moneyPerPrice(info) * distance : 0;
  return { lot, profit: fixed(money, 2), r: risked > 0 ? fixed(money / risked, 2) : null };
}
