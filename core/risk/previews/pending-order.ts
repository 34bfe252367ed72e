/*
 * Prepares a change to a waiting order, or its cancelling: the request for the broker together
 * with the figures and warnings to show for it. Both paths look the order up by its ticket first
 * and build on what they find. A change gathers its problems into one refusal, thrown before the
 * request exists, while warnings don't stop it and travel in the figures. A cancel has no such
 * list of problems and limits how long it waits for the open positions. Both also return the
 * order's state from before, so that it can be compared later.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { because, remarks } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { loosens } from "../../analysis/changed-since.ts";
import { moneyPerPriceAt } from "../../analysis/money-per-price.ts";
import { filledInto, gainAt, heldOnArrival } from "../../analysis/netted.ts";
import { orderSide } from "../../analysis/positions.ts";
import { NOISE } from "../../analysis/round.ts";
import type { OrderType, PendingOrder, Side, SymbolInfo, TradeRequest } from "../../bridge/records.ts";
import { noteBeside } from "../bundles/end-sending.ts";
import { memberProblems, orderRiskProblems, ownHandWarnings } from "../change.ts";
import { blockedForAi, insideSpreadWarnings, joiningWarnings, stopProblems } from "../checks.ts";
import { farLevelWarnings, levelProblems } from "../distances.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { limitPriceOf } from "../limit-price.ts";
import { userSendsWarnings, usersLevelWarnings } from "../loosened-stops.ts";
import { widenedStopWarnings } from "../loss.ts";
import { movedOrderProblems } from "../moved-order.ts";
import { nettedWith, stopGiven } from "../netted.ts";
import { inDigits } from "../off-tick.ts";
import { foreignFlag, ownOrder, takeoverWarnings } from "../ownership.ts";
import { removedLevelWarnings } from "../removed-levels.ts";
import { movedStopWarnings } from "../stop-out.ts";
import { fixed } from "../volume.ts";
import { brokerCheck, exitCheck, levelChange, type OrderChange, putBackWarnings, swapIncluded } from "./prepared.ts";

/**
 * The longest wait, in milliseconds, for the list of positions while a cancel is prepared; after
 * that the list counts as empty.
 */
const LOOK_MS = 1000;

/** A limit order waits behind the price, a stop order in front of it. */
export function pendingPriceProblems(
  type: Exclude<OrderType, "market">,
  side: Side,
  price: number,
  { bid, ask }: SymbolInfo,
): Reason[] {
  // The comparisons are strict, so a price equal to the quote is refused: with an ask of 1.1002, a
  // buy stop at 1.1002 gets a reason and one at 1.1003 passes. A stop_limit falls through to the
  // same test as a stop.
  const buy = side === "BUY";
  if (type === "limit") {
    if (buy) return price < bid ? [] : [because("buy_limit_too_high", { bid })];
    return price > ask ? [] : [because("sell_limit_too_low", { ask })];
  }
  if (buy) return price > ask ? [] : [because("buy_stop_too_low", { ask })];
  return price < bid ? [] : [because("sell_stop_too_high", { bid })];
}

/**
 * STOP_LIMIT has to be tested first: BUY_STOP_LIMIT also ends in _LIMIT and would otherwise be
 * taken for a plain limit order.
 */
function orderKind(type: PendingOrder["type"]): Exclude<OrderType, "market"> {
  if (type.endsWith("STOP_LIMIT")) return "stop_limit";
  return type.endsWith("_LIMIT") ? "limit" : "stop";
}

export async function prepareModifyOrder(guard: TradeGuard, ticket: number, given: OrderChange, ofGrid?: boolean) {
  const asked: Asked = { action: "modify_order", ticket, price: given.price, sl: given.sl, tp: given.tp };
  await guard.broker.prime({ ticket });
  const order = await ownOrder(guard, ticket, asked);
  const { symbol, type, volume } = order;
  // A level of 0 counts as given, since it asks for that level to be removed; undefined leaves it
  // as it is.
  if (given.price === undefined && given.sl === undefined && given.tp === undefined) {
    throw guard.refusal(asked, symbol, [because("no_change_given")]);
  }

  // An answer other than true is treated as not netting: both lists then stay empty and cost no
  // request.
  const isNetting = guard.broker.knownNetting() === true;
  const [info, { currency }, positions, orders] = await Promise.all([
    guard.broker.getSymbolInfo(symbol),
    guard.broker.getAccount(),
    isNetting ? guard.broker.getPositions() : [],
    isNetting ? guard.broker.getPendingOrders() : [],
  ]);
  const change = inDigits(given, info);
  const { price, sl, tp } = change;
  const side = orderSide(type);
  const limit_price = limitPriceOf(guard, order);
  // The order as it would stand after the change. Because ?? passes over undefined and null but
  // keeps 0, a removed stop is 0 here, while one that wasn't mentioned keeps the order's value.
  // With no new price and a limit price of null, the entry falls back to the trigger price.
  const moved = { entry: price ?? limit_price ?? order.price_open, sl: sl ?? order.sl, tp: tp ?? order.tp };
  const asNew = await movedOrderProblems(guard, order, price);
  if (sl === 0) asNew.warnings.push(because("no_stop_loss"));
  const problems = [
    ...(price === undefined ? [] : newPriceProblems(type, price, info)),
    ...levelProblems(info, { price }),
    ...levelProblems(info, { sl, tp }, moved.entry),
    // The target may lie between the trigger and a limit price that isn't known: that is for the broker to judge.
    ...stopProblems(side, moved.entry, moved.sl, limit_price === null ? 0 : moved.tp, info),
    ...(await orderRiskProblems(guard, order, change)),
    ...(ofGrid ? [] : await memberProblems(guard, order, change)),
    ...asNew.problems,
  ];
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const request: TradeRequest = {
    action: "modify_order",
    ticket,
    ...(price !== undefined && { price }),
    ...(sl !== undefined && { sl }),
    ...(tp !== undefined && { tp }),
    ...foreignFlag(guard, order),
  };
  const isEntryKnown = limit_price !== null;
  const held = nettedWith(guard.broker, positions, symbol);
  const placed = { ...order, price_open: price ?? order.price_open };
  const found = heldOnArrival(placed, held ?? null, orders);
  // NaN as the entry stands for a limit price that isn't known. Where it is still there after
  // netting, resultAt answers null instead of an amount worked out from the trigger.
  const filled = filledInto({ type, volume, price_open: isEntryKnown ? moved.entry : Number.NaN }, found);
  const resultAt = (kind: "sl" | "tp") => {
    const { [kind]: level } = moved;
    if (!level || Number.isNaN(filled.price_open)) return null;
    const perPrice = moneyPerPriceAt(level, info, currency, filled.volume);
    return fixed(gainAt(filled, kind, level, info) * perPrice + filled.swap, 2);
  };
  const result_at_sl = resultAt("sl");
  // A new price alone counts too, because it changes the distance to a stop that stays where it
  // is.
  const isStopMoved = moved.sl > 0 && (sl ?? price) !== undefined && !ofGrid;
  const to = { sl: moved.sl, from: moved.entry };
  // Compares the distance from entry to stop before and after. An order at 1.1000 with its stop at
  // 1.0950 has 0.0050; moved to 1.1020 with the same stop it has 0.0070, so it is wider although
  // the stop stood still.
  const movesAway = price !== undefined && Math.abs(price - moved.sl) > Math.abs(order.price_open - order.sl) + NOISE;
  const isWider = moved.sl > 0 && (movesAway || (sl !== undefined && loosens(order, sl)));
  const joining = ofGrid ? undefined : stopGiven(guard, order, change, held);
  // A position held on the same side is passed along with the order, so that the stop checks below
  // get both tickets; one on the other side is left out.
  const stopped = held?.type === side ? [ticket, held.ticket] : [ticket];
  const isLooser = isWider || (moved.sl > 0 && joining && loosens(joining.position, moved.sl));
  const [netting, ofUser, ofPosition, broker_check, blocked, early, ofDay, userSends] = await Promise.all([
    ofGrid ? [] : joiningWarnings(guard, placed),
    usersLevelWarnings(guard, order, change),
    joining ? givenStopWarnings(guard, joining, currency, info) : [],
    brokerCheck(guard, request, symbol),
    blockedForAi(guard),
    isStopMoved ? movedStopWarnings(guard, info, stopped, to, result_at_sl) : [],
    isLooser && !ofGrid ? widenedStopWarnings(guard, currency, info, stopped, { sl: moved.sl, from: price }) : [],
    ofGrid ? [] : userSendsWarnings(guard, [request]),
  ]);
  const inSpread = isStopMoved && isEntryKnown ? insideSpreadWarnings(info, [to]) : [];
  const far = farLevelWarnings(info, { price, sl, tp }, moved.entry);
  const warnings = [
    ...blocked,
    ...putBackWarnings(guard, order, change),
    ...ofUser,
    ...ofPosition,
    ...removedLevelWarnings([order], change),
    ...asNew.warnings,
    ...netting,
    ...inSpread,
    ...early,
    ...ofDay,
    ...userSends,
    ...far,
    ...takeoverWarnings(guard, order, sl),
  ];
  const figures = {
    order: `MODIFY ${type.replaceAll("_", " ")} ${volume} ${symbol} (order ${ticket})`,
    price: levelChange(order.price_open, price),
    ...(limit_price !== undefined && { limit_price }),
    sl: levelChange(order.sl, sl),
    tp: levelChange(order.tp, tp),
    bid: info.bid,
    ask: info.ask,
    result_at_sl,
    result_at_tp: resultAt("tp"),
    ...swapIncluded(filled.swap),
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  const seen = { price: order.price_open, sl: order.sl, tp: order.tp };
  // A waiting order that is moved to the price is as good as a new one.
  return { request, symbol, figures, seen, ofGrid, raisesRisk: price !== undefined || loosens(order, sl) };
}

/** On a netting account: what would be told of the position if it were given this stop by itself. */
async function givenStopWarnings(
  guard: TradeGuard,
  { position, sl }: NonNullable<ReturnType<typeof stopGiven>>,
  currency: string,
  info: SymbolInfo,
): Promise<Reason[]> {
  const ofUser = await usersLevelWarnings(guard, position, { sl });
  return loosens(position, sl) ? [...ofUser, ...ownHandWarnings(guard, position, sl, currency, info)] : ofUser;
}

function newPriceProblems(type: PendingOrder["type"], price: number, info: SymbolInfo): Reason[] {
  // Written as a negation so that NaN is refused as well as zero and less. Past this test, a
  // stop-limit order is refused a new price wherever that price lies.
  if (!(price > 0)) return [because("price_not_positive")];
  const kind = orderKind(type);
  return kind === "stop_limit"
    ? [because("stop_limit_fixed")]
    : pendingPriceProblems(kind, orderSide(type), price, info);
}

export async function prepareCancel(guard: TradeGuard, ticket: number, isListed?: boolean) {
  if (!isListed) await guard.broker.prime({ ticket });
  const at = guard.now();
  // Started before the order is looked up, so that both run at once. The catch is attached here
  // because a list that fails after the race below is over would otherwise be an unhandled
  // rejection; a failed list counts as empty.
  const listed = guard.broker.getPositions().catch(() => []);
  const order = await ownOrder(guard, ticket, { action: "cancel", ticket });
  // No cancel waits for a list that doesn't come.
  const positions = await Promise.race([listed, sleep(LOOK_MS, [], { ref: false })]);
  // The part of the order that already became a position under the same ticket. 0 is also the
  // answer when the list failed or came too late, so it doesn't prove that nothing was filled.
  const filled = positions.find((position) => position.ticket === ticket)?.volume ?? 0;
  await noteBeside(guard, order);
  const { symbol, type, volume, price_open } = order;
  const request: TradeRequest = { action: "cancel", ticket, ...foreignFlag(guard, order) };
  const [broker_check, warnings] = await Promise.all([exitCheck(guard, request, symbol), blockedForAi(guard)]);
  const figures = {
    order: `CANCEL ${type} ${volume} ${symbol} at ${price_open} (ticket ${ticket})`,
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    broker_check,
  };
  return { request, symbol, figures, waited: { type, volume, price_open, filled, at } };
}
