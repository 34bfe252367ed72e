import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { loosens } from "../analysis/changed-since.ts";
import { dealNet, isClosing } from "../analysis/deals.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPriceAt } from "../analysis/money-per-price.ts";
import { directionOf, orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import { sum } from "../analysis/sum.ts";
import { sound } from "../bridge/figures.ts";
import type { Deal, OpenRequest, PendingOrder, Position, Side, SymbolInfo } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { isOfLine } from "../broker/line.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { byAi } from "../call/call.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { gridDeals } from "./bundles/grid-result.ts";
import { type GridGroup, groupGrids } from "./bundles/group-grids.ts";
import { insideSpreadWarnings } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { limitPriceOf } from "./limit-price.ts";
import { lossInUsd, movedStopProblems, riskProblems, widenedStopWarnings } from "./loss.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { comesNearer } from "./moved-order.ts";
import { nettedWith, stopGiven } from "./netted.ts";
import { owns } from "./ownership.ts";
import { movedStopWarnings } from "./stop-out.ts";
import { fixed, lossBeyond } from "./volume.ts";

// The limit on the risk of one order, for a change of its price or stop. Asked at the preview and again at the
// confirmation, of the entry as it is then: two changes that each fit must not pass the limit together. A change that
// doesn't raise the risk always passes, also where the limit is exceeded still or can't be worked out: an AI that sets a
// target often gives the stop again.

interface Moved {
  price?: number;
  sl?: number;
}

async function marketOf(guard: TradeGuard, symbol: string): Promise<[currency: string, info: SymbolInfo]> {
  const [account, info] = await Promise.all([guard.broker.getAccount(), guard.broker.getSymbolInfo(symbol)]);
  return [sound("account", account, ["currency"]).currency, info];
}

/** With a position of their own its user may do as they like; an AI may not. */
const isOfOwnHand = (guard: TradeGuard, position: Position): boolean =>
  !byAi() && !owns(guard, sound("position", position, ["own", "magic"]));

/** What the limit would refuse for one of the program's positions is only told for one of its user's own. */
export const ownHandWarnings = (
  guard: TradeGuard,
  position: Position,
  sl: number,
  currency: string,
  info: SymbolInfo,
): Reason[] =>
  isOfOwnHand(guard, position)
    ? movedStopProblems(guard.limits, currency, info, position, sl).filter(({ code }) => code === "risk_at_new_stop")
    : [];

export async function positionRiskProblems(guard: TradeGuard, position: Position, sl?: number): Promise<Reason[]> {
  if (sl === undefined || guard.limits.max_risk_per_trade_usd === null) return [];
  const isTighter = position.type === "BUY" ? sl >= position.sl : position.type === "SELL" && sl <= position.sl;
  if (sl > 0 && (position.sl === 0 || (position.sl > 0 && isTighter))) return [];
  if (isOfOwnHand(guard, position)) return [];
  sound("position", position, ["type", "volume", "price_open"]);
  return movedStopProblems(guard.limits, ...(await marketOf(guard, position.symbol)), position, sl);
}

export const orderRiskProblems = (guard: TradeGuard, order: PendingOrder, change: Moved): Promise<Reason[]> =>
  (guard.broker.knownNetting() ? joiningRiskProblems : aloneRiskProblems)(guard, order, change);

/** For an order of a netting account, whose stop may become that of a whole position. */
async function joiningRiskProblems(guard: TradeGuard, order: PendingOrder, change: Moved): Promise<Reason[]> {
  const alone = await aloneRiskProblems(guard, order, change);
  if (alone.length > 0) return alone;
  const { symbol } = order;
  const held = nettedWith(guard.broker, await guard.broker.getPositions(), symbol);
  const given = stopGiven(guard, order, change, held);
  const problems = given ? await positionRiskProblems(guard, given.position, given.sl) : [];
  return problems.length > 0 ? [...problems, because("netting_levels", { symbol })] : [];
}

async function aloneRiskProblems(guard: TradeGuard, order: PendingOrder, change: Moved): Promise<Reason[]> {
  if (guard.limits.max_risk_per_trade_usd === null) return [];
  const isForTarget = change.price === undefined && change.sl === undefined;
  if (isForTarget && order.sl > 0) return [];
  const limitPrice = limitPriceOf(guard, order);
  const entry = limitPrice ?? order.price_open;
  const { price = entry, sl = order.sl } = change;
  const distance = (entry: number, stop: number) => (stop === 0 ? Number.POSITIVE_INFINITY : Math.abs(entry - stop));
  const isKnown = order.price_open > 0 && order.sl >= 0;
  const [then, now] = [distance(entry, order.sl), distance(price, sl)];
  const comesNoNearer = change.price === undefined ? sl > 0 : !comesNearer(order, price);
  if (isKnown && (now < then - NOISE || (comesNoNearer && now <= then))) return [];
  const { volume } = sound("order", { ...order, price_open: price, sl }, ["volume", "price_open", "sl"]);
  // A limit price lies nearer to the stop than the trigger does, so what passes from there passes anyway.
  const asked = { volume, entry: price, sl, fromTrigger: limitPrice === null };
  return riskProblems(guard.limits, ...(await marketOf(guard, order.symbol)), asked);
}

/**
 * What one stop for all of a grid does: the result if all of it is stopped out there, and a warning where members had a
 * tighter one of their own.
 */
export async function gridStopFigures(guard: TradeGuard, grid: GridGroup, sl: number | undefined) {
  const warnings = sl === 0 ? [because("grid_without_stops")] : [];
  if (!sl) return { warnings };
  const members = [...grid.positions, ...grid.orders];
  const [[currency, info], held] = await Promise.all([marketOf(guard, grid.symbol), guard.broker.getPositions()]);
  const charged = held.filter(({ ticket }) => grid.positions.some((member) => member.ticket === ticket));
  const swap = sum(charged, (position) => position.swap);
  const resultAt = (stopOf: (member: { sl: number }) => number) => {
    const result = sum(members, (one) => {
      const stop = stopOf(one);
      const distance = (stop - one.price_open) * directionOf(grid.side);
      const moved = one.kind === "order" ? -lostDistance(-distance, info) : distance;
      return moved * moneyPerPriceAt(stop, info, currency, one.volume);
    });
    return fixed(result + swap, 2);
  };
  const result_at_sl = resultAt(() => sl);
  const loosened = members.filter((member) => loosens(member, sl)).length;
  const atOwn = members.every((member) => member.sl > 0) ? resultAt((member) => member.sl) : undefined;
  // All of it may lose less though one of them is let out further.
  const before = atOwn !== undefined && atOwn > result_at_sl ? atOwn : undefined;
  const facts = { n: loosened, total: members.length, before, result_at_sl, currency };
  const tickets = members.map(({ ticket }) => ticket);
  if (loosened > 0) {
    warnings.push(because("grid_stops_loosened", facts));
    warnings.push(...(await widenedStopWarnings(guard, currency, info, tickets, { sl })));
  }
  const waiting = grid.orders.map(({ price_open: from }) => ({ from, sl }));
  warnings.push(...insideSpreadWarnings(info, waiting));
  warnings.push(...(await movedStopWarnings(guard, info, tickets, { sl }, result_at_sl)));
  return { result_at_sl, warnings };
}

type Entry = Pick<Position, "ticket" | "price_open" | "sl">;
type Member = Entry & { kind: "position" | "order"; volume: number };

/** Several positions and orders that are one trade, such as a grid. */
interface Whole {
  symbol: string;
  side: Side;
  members: readonly Member[];
  /** Also those of its parts that are closed. */
  dealsOf(deals: readonly Deal[]): readonly Deal[];
  /** The refusal for the limit on all of them together. */
  code:
    | "grid_risk_at_new_stop"
    | "grid_risk_with_order"
    | "targets_risk_after_change"
    | "targets_risk_with_rest"
    | "risk_at_new_stop";
}

const dealsWith = (tickets: readonly number[]) => (deals: readonly Deal[]) =>
  deals.filter((deal) => tickets.includes(deal.position_id));

const wholeGrid = ({ symbol, side, positions, orders, grid_id }: GridGroup): Whole => ({
  ...{ symbol, side, members: [...positions, ...orders] },
  dealsOf: (deals) => gridDeals(deals, grid_id),
  code: "grid_risk_at_new_stop",
});

/** What the closed parts of a trade have lost, in USD. */
async function lostAlready({ broker }: TradeGuard, { dealsOf }: Whole, currency: string): Promise<number> {
  const closed = dealsOf(await broker.getHistory(HISTORY_DAYS)).filter(isClosing);
  return Math.max(0, -sum(closed, dealNet)) / (unitsPerUsd(currency) ?? Number.NaN);
}

/** At the stops that `levelsOf` tells of, in USD; NaN where one of them has none, or it can't be worked out. */
async function lossAtStops(guard: TradeGuard, { symbol, side, members }: Whole, levelsOf: (member: Entry) => Entry) {
  const [currency, info] = await marketOf(guard, symbol);
  const loss = sum(members, (member) => {
    const then = levelsOf(member);
    const toStop = stopDistance(side, then);
    const distance = member.kind === "order" ? lostDistance(toStop, info) : toStop;
    return lossInUsd(currency, info, { volume: member.volume, distance, sl: then.sl }) ?? Number.NaN;
  });
  return { loss, currency };
}

const stopDistance = (side: Side, { price_open, sl }: Entry) =>
  Math.max(0, (price_open - (sl || Number.NaN)) * directionOf(side));

/** The orders of one trade may each pass alone. `changed` tells what an order of it has after the change. */
async function wholeProblems(guard: TradeGuard, whole: Whole, changed: (member: Entry) => Entry): Promise<Reason[]> {
  const { side, members } = whole;
  const distanceTo = (levelsOf: (member: Entry) => Entry) =>
    sum(members, (member) => stopDistance(side, levelsOf(member)) * member.volume);
  // It lowers the risk, also where one of them had no stop before.
  if (!(distanceTo(changed) > distanceTo((member) => member) + NOISE)) return [];
  return lossProblems(guard, whole, changed);
}

async function lossProblems(guard: TradeGuard, whole: Whole, changed: (member: Entry) => Entry): Promise<Reason[]> {
  const { code } = whole;
  const limit = "max_risk_per_trade_usd";
  const most = guard.limits[limit];
  if (most === null) return [];
  const { loss, currency } = await lossAtStops(guard, whole, changed);
  const isTold = code === "risk_at_new_stop" && loss > most + NOISE;
  if (isTold) return [];
  const lost = await lostAlready(guard, whole, currency);
  if (!(loss + lost > most + NOISE)) return [];
  const used = lost > 0 ? [because("risk_lost_already", { lost: fixed(lost, 2) })] : [];
  return [because(code, { limit, loss: lossBeyond(most, loss), most }), ...used];
}

/** For a new order that its comment makes a part of one of these grids. That it lacks a stop itself is told of it alone. */
export async function joinedRiskProblems(
  guard: TradeGuard,
  grids: readonly GridGroup[],
  order: Pick<OpenRequest, "symbol" | "side" | "volume" | "sl"> & { comment?: string; entry: number },
): Promise<Reason[]> {
  const limit = "max_risk_per_trade_usd";
  const most = guard.limits[limit];
  const { symbol, side, comment, volume, entry, sl } = order;
  const id = gridIdOf(comment);
  const grid = grids.find((one) => one.grid_id === id && one.symbol === symbol && one.side === side);
  if (most === null || !grid || !sl) return [];
  const whole = wholeGrid(grid);
  if (whole.members.some((member) => !member.sl)) return [because("grid_stop_loss_required", { limit, most })];
  const members = [...whole.members, { kind: "order", ticket: 0, price_open: entry, volume, sl } as const];
  return lossProblems(guard, { ...whole, members, code: "grid_risk_with_order" }, (member) => member);
}

/** For the missing part of an entry with several targets, which is sent after all. `tickets`: those that were sent before. */
export async function restRiskProblems(
  guard: TradeGuard,
  tickets: readonly number[],
  { symbol, side, volume, entry, sl }: Pick<OpenRequest, "symbol" | "side" | "volume"> & { entry: number; sl: number },
): Promise<Reason[]> {
  const whole = await bracketOfAll(guard, tickets, symbol, side);
  if (whole.members.length === 0) return [];
  const members = [...whole.members, { kind: "order", ticket: 0, price_open: entry, volume, sl } as const];
  return lossProblems(guard, { ...whole, members, code: "targets_risk_with_rest" }, (member) => member);
}

/** For a stop that a whole grid gets, but for those that keep theirs. That a stop must stay is told for each of its orders. */
export const gridStopProblems = async (
  guard: TradeGuard,
  grid: GridGroup,
  sl: number | undefined,
  kept: readonly number[],
): Promise<Reason[]> =>
  sl
    ? wholeProblems(guard, wholeGrid(grid), (member) => (kept.includes(member.ticket) ? member : { ...member, sl }))
    : [];

/** For an entry whose stop or price is changed by itself, if it belongs to a grid or has other targets beside it. */
export async function memberProblems(
  guard: TradeGuard,
  entry: Position | PendingOrder,
  { price, sl }: { price?: number; sl?: number },
): Promise<Reason[]> {
  if (guard.limits.max_risk_per_trade_usd === null || (price ?? sl) === undefined) return [];
  const { ticket } = entry;
  const whole = await wholeOf(guard, entry);
  if (!whole) return [];
  return wholeProblems(guard, whole, (member) =>
    member.ticket === ticket ? { ticket, price_open: price ?? member.price_open, sl: sl ?? member.sl } : member,
  );
}

/**
 * For a position whose order has waited at this price: where the price jumps over a stop order, that fills as far beyond as
 * it lands. Answers what its user must know, of all that is one trade with it.
 */
export async function jumpedRisk(guard: TradeGuard, position: Position, price: number): Promise<Reason[]> {
  const { limits, opts } = guard;
  const most = limits.max_risk_per_trade_usd;
  const isWorse = (position.price_open - price) * directionOf(position.type) > NOISE;
  if (most === null || !isWorse) return [];
  try {
    const whole = await wholeOf(guard, position);
    if (!whole) return [];
    const { loss } = await lossAtStops(guard, whole, (member) => member);
    return loss > most + NOISE ? [because("filled_above_risk", { loss: fixed(loss, 2), most })] : [];
  } catch (error) {
    if (isOfLine(error)) throw error;
    opts.log?.(`the risk of position ${position.ticket} could not be read:`, errorText(error));
    return [];
  }
}

const wholeOf = async (guard: TradeGuard, entry: Position | PendingOrder): Promise<Whole | undefined> =>
  (await (gridIdOf(entry.comment) === undefined ? bracketOf : gridOf)(guard, entry)) ?? alone(guard, entry);

/** A position of which a part may have closed. */
function alone(guard: TradeGuard, entry: Position | PendingOrder): Whole | undefined {
  const { ticket, symbol, type } = entry;
  if ((type !== "BUY" && type !== "SELL") || !owns(guard, entry)) return undefined;
  const members = [{ ...entry, kind: "position" as const }];
  return { symbol, side: type, members, dealsOf: dealsWith([ticket]), code: "risk_at_new_stop" };
}

async function gridOf({ broker, opts }: TradeGuard, { ticket }: Entry): Promise<Whole | undefined> {
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  return groupGrids(positions, orders, opts.magic)
    .map(wholeGrid)
    .find(({ members }) => members.some((member) => member.ticket === ticket));
}

/** What is left of an entry with several targets. A position has the number of the order that it was. */
async function bracketOf(
  guard: TradeGuard,
  { ticket, symbol, type }: Position | PendingOrder,
): Promise<Whole | undefined> {
  const { audit, broker, opts } = guard;
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  await noteLostOrders(guard, [...positions, ...orders]);
  const tickets = audit.bracketWith(opts.accountKey ?? "", ticket);
  return tickets.length < 2 ? undefined : bracketOfAll(guard, tickets, symbol, orderSide(type));
}

async function bracketOfAll(
  { broker }: TradeGuard,
  tickets: readonly number[],
  symbol: string,
  side: Side,
): Promise<Whole> {
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const open = positions.filter((position) => tickets.includes(position.ticket));
  // The rest of an order that has filled in part waits under its position's number.
  const waiting = orders.filter((order) => tickets.includes(order.ticket));
  const members = [
    ...open.map((position) => ({ ...position, kind: "position" as const })),
    ...waiting.map((order) => ({ ...order, kind: "order" as const })),
  ];
  return { symbol, side, members, dealsOf: dealsWith(tickets), code: "targets_risk_after_change" };
}
