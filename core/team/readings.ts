import type { TeamCase, TeamExecution, TeamPlan } from "../../shared/team.ts";
import { loosens } from "../analysis/changed-since.ts";
import { allClosed } from "../analysis/deals.ts";
import { lotsOf } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import type { Deal, PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { dealResult, inRisk, moneyAtRisk, toStop } from "../desks/deal-result.ts";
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
export const samePrice = ({ hand }: TeamCase, price: number, planned: number) =>
  !(Math.abs(price - planned) > Math.max(0.00001 * planned, (hand.tick_size ?? 0) / 2) + NOISE);

const isAmong = (one: TeamCase, price: number, planned: readonly number[]) =>
  planned.some((level) => samePrice(one, price, level));

type Entry = Pick<Position, "ticket" | "sl" | "tp">;

const isUnset = ({ hand }: TeamCase, { ticket }: Entry) => hand.unset?.includes(ticket) ?? false;

/** Whether the team has set this target. It never moves one, not even to another of the plan's. */
function isTeamsTarget(one: PlannedCase, entry: Entry): boolean {
  const { tp, ticket } = entry;
  const seen = one.hand.seen?.[ticket]?.tp;
  if (seen) return samePrice(one, tp, seen);
  return (tp === 0 && isUnset(one, entry)) || isAmong(one, tp, one.plan.tps);
}

const hasOtherEnd = ({ hand }: TeamCase, { ticket, time_expiration: now }: PendingOrder): boolean => {
  const end = hand.seen?.[ticket]?.end;
  return end !== undefined && now !== end;
};

/**
 * Whoever changes a position changes the rest of its order with it, which tells no more than the position does. `positions`: those
 * of the case.
 */
export function userMovedOrder(
  one: SentCase,
  orders: readonly PendingOrder[],
  positions: readonly Position[],
): boolean {
  const { plan, hand } = one;
  const hasItsLevels = ({ ticket, sl, tp }: PendingOrder) =>
    positions.some((position) => position.ticket === ticket && position.sl === sl && position.tp === tp);
  return orders.some(
    (order) =>
      !samePrice(one, order.price_open, plan.entry_from) ||
      hasOtherEnd(one, order) ||
      !(hasItsLevels(order) || (isAmong(one, order.sl, [plan.sl, ...(hand.stops ?? [])]) && isTeamsTarget(one, order))),
  );
}

type SetBy = "team" | "user" | "rule or user";

/**
 * Who has set the position's stop, as far as it tells. The team and the expert's rules only ever tighten one, and `canBeByRule`
 * tells whether such a rule has.
 */
export function stopSetBy(one: PlannedCase, position: Position): SetBy {
  const { plan, hand } = one;
  const { ticket, type, sl } = position;
  const seen = hand.seen?.[ticket]?.sl ?? 0;
  if (seen > 0 && samePrice(one, sl, seen)) return "team";
  if (loosens({ type, sl: seen }, sl)) return "user";
  if (sl === 0) return isUnset(one, position) ? "team" : "user";
  return isAmong(one, sl, [plan.sl, ...(hand.stops ?? [])]) ? "team" : "rule or user";
}

/** The same for its stop and its target together. */
export const setBy = (one: PlannedCase, position: Position): SetBy =>
  isTeamsTarget(one, position) ? stopSetBy(one, position) : "user";

/** What has filled, its money, and what that is in multiples of the money that the filled orders put at risk. */
export function resultOf({ plan, execution }: SentCase, deals: readonly Deal[], info: SymbolInfo | undefined) {
  const money = dealResult(deals);
  const entries = deals.filter(({ entry }) => entry === "IN");
  const lot = lotsOf(entries) || execution.lot;
  if (!allClosed(deals) || !Number.isFinite(money)) return { lot, profit: null, r: null };
  const fills = entries.length > 0 ? entries : [{ volume: execution.lot, price: execution.price ?? plan.entry_from }];
  const distance = sum(fills, ({ volume, price }) => volume * toStop(plan.side === "BUY", price, plan.sl));
  return { lot, profit: fixed(money, 2), r: inRisk(money, moneyAtRisk(info, distance)) };
}
