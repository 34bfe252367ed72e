import { because, remarks } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { lostDistance } from "../../analysis/lost-distance.ts";
import { moneyPerPrice, moneyPerPriceAt } from "../../analysis/money-per-price.ts";
import { directionOf } from "../../analysis/positions.ts";
import { NOISE } from "../../analysis/round.ts";
import { exact, sum } from "../../analysis/sum.ts";
import { UnreadableFigureError } from "../../bridge/figures.ts";
import type { OrderType, Side, SymbolInfo, TradeRequest } from "../../bridge/records.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { asProgram, theCall } from "../../call/call.ts";
import type { AutoRule } from "../auto-stops.ts";
import { beyondDayProblems } from "../beyond-day.ts";
import { gridIdOf } from "../bundles/grid-legs.ts";
import { type GridGroup, groupGrids } from "../bundles/group-grids.ts";
import { joinedRiskProblems } from "../change.ts";
import {
  blockedWarnings,
  deviationLeft,
  entriesLimit,
  entriesProblems,
  leftClickProblems,
  leftRangeProblems,
  limitsLeftWarnings,
  lotProblems,
  nettingProblems,
  notAllowed,
  spreadProblems,
  stopProblems,
  symbolAllowed,
  untoldWarnings,
} from "../checks.ts";
import { costlyWarnings } from "../costly.ts";
import { farLevelWarnings, levelProblems } from "../distances.ts";
import { entryPrice } from "../entry-price.ts";
import { lookForLost } from "../found-again.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { justClosed, reopens } from "../just-closed.ts";
import {
  type DayResult,
  dailyLossProblems,
  dayLossAtStops,
  dayResult,
  noRoomInDay,
  ordersInDay,
  riskProblems,
} from "../loss.ts";
import { magicOfNewOrder } from "../magic.ts";
import { nearedStopWarnings } from "../neared-stop.ts";
import { inDigits } from "../off-tick.ts";
import { type AssistantEntries, entriesBeforeOrder } from "../ownership.ts";
import type { QuickCheck } from "../quick-check.ts";
import { shareLostWarnings } from "../share-lost.ts";
import {
  filledAt,
  freeAt,
  type Holding,
  holdingsOn,
  levelAt,
  marginCallWarnings,
  type Quote,
  type Standing,
} from "../stop-out.ts";
import { timing } from "../timing.ts";
import { fixed } from "../volume.ts";
import { volumeProblems } from "../volume-problems.ts";
import { widerAgain } from "../wider-again.ts";
import { addingWarnings, doubtsOf, openAgainst, oppositeWarnings, unsureLike } from "./beside.ts";
import { pendingPriceProblems } from "./pending-order.ts";
import { type BrokerCheck, brokerCheck, refuseUnmarked } from "./prepared.ts";

export interface NewOrder {
  symbol: string;
  side: Side;
  type: OrderType;
  volume: number;
  /** Pending orders; the trigger of a stop-limit order. */
  price?: number;
  /** Market orders: what the market stood at when their user clicked. */
  clicked_price?: number;
  /** Market orders that a desk has planned: it isn't to enter at a worse price than this. */
  worst_price?: number;
  /** From there on, its lots would lose more than the risk that they were worked out from. */
  by_risk?: boolean;
  /** Stop-limit orders: the price of the limit order that the trigger places. */
  limit_price?: number;
  expires_in_minutes?: number;
  sl?: number;
  tp?: number;
  comment?: string;
  /** Shared by the orders of one entry with several targets. */
  bracket?: string;
  /** Nobody reads the preview before the order is sent: so many lots enter with it, at the same stop. */
  unread?: number;
  /** And without a stop: where its idea is over. */
  wrong_at?: number;
  /** The automatic stop that its position gets as it opens. */
  rule?: AutoRule;
}

export const DEFAULT_COMMENT = "zuvara-test";

/**
 * Checks a new order against every limit. A quick order leaves the expert's validation to the send, where the expert
 * validates anyway.
 */
export async function prepareOpen(guard: TradeGuard, given: NewOrder, quick = false, ofGrid = false) {
  const { broker, limits } = guard;
  const [at, opens] = [guard.now(), guard.sent.count];
  const { side, type, volume } = given;
  const asked: Asked = { action: "open", ...given };
  const symbol = await resolveSymbol(broker, given.symbol);
  const needsDay = !quick || limits.max_daily_loss_usd !== null;
  await guard.broker.prime({ symbol, history: needsDay });

  const netting = await nettingProblems(guard);
  if (netting.length > 0) throw guard.refusal(asked, symbol, netting);
  // One may have closed again before anybody looked, by its stop say, so that no list of positions has ever shown it.
  if (guard.mode === "LIVE" && guard.unsure.lostLike({ symbol, side }).length > 0) {
    await asProgram(() => lookForLost(guard, true));
  }
  const [allowed, entries, room] = await Promise.all([
    symbolAllowed(guard, symbol),
    entriesBeforeOrder(guard),
    entriesLimit(guard),
  ]);
  const fences = allowed ? [] : [notAllowed(limits, symbol)];
  fences.push(...lotProblems(limits, volume), ...entriesProblems(room, entries.count));
  if (fences.length > 0) throw guard.refusal(asked, symbol, fences);

  const [info, account] = await Promise.all([broker.checked.getSymbolInfo(symbol), broker.checked.getAccount()]);
  const order = inDigits(given, info);
  const entry = entryPrice(order, info);
  const day = needsDay ? await dayOf(guard, account.server_time, entries) : undefined;
  const waits = type === "market" ? 0 : (given.expires_in_minutes ?? Number.POSITIVE_INFINITY) * 60;
  const when = await timing(guard, info, account.server_time, { waits });
  const grids = ofGrid ? [] : groupGrids(entries.positions, entries.orders, guard.opts.magic);
  // Nothing is lost at a stop on the wrong side of the entry, which is refused for that.
  const isAcross = !!order.sl && !!entry && (entry - order.sl) * directionOf(side) <= 0;
  const problems = [
    ...(info.trade_allowed ? [] : [because("symbol_closed", { symbol })]),
    ...volumeProblems(info, volume),
    ...shapeProblems(order),
    ...elsewhereProblems(order, entry, info, limits.max_deviation_points),
    ...spreadProblems(limits, info),
    ...(type !== "market" && order.price ? pendingPriceProblems(type, side, order.price, info) : []),
    ...(type === "stop_limit" ? limitPriceProblems(order) : []),
    ...levelProblems(info, { price: order.price, limit_price: order.limit_price }),
    ...levelProblems(info, { sl: order.sl, tp: order.tp }, entry),
    ...(entry ? stopProblems(side, entry, order.sl, order.tp, info) : []),
    ...(type === "market"
      ? [
          ...insideSpreadProblems(order, info),
          ...leftClickProblems(limits, order, info),
          ...leftRangeProblems(order, info),
        ]
      : []),
    ...(isAcross ? [] : riskProblems(limits, account.currency, info, { volume, entry, sl: order.sl })),
    ...joiningProblems(grids, order, symbol),
    ...(await joinedRiskProblems(guard, grids, { ...order, symbol, volume: order.unread ?? volume, entry })),
    ...(day ? dailyLossProblems(limits, account.currency, day) : []),
    ...when.problems,
  ];
  if (problems.length === 0 && day && order.unread) {
    const together = { entry, sl: order.sl, volume: order.unread, wrongAt: order.wrong_at };
    problems.push(...(await noRoomInDay(guard, account.currency, day, entries, info, together)));
  }
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const request = openRequest(guard, order, symbol, info, account.server_time);
  if (quick) await refuseUnmarked(guard, request, symbol);
  const ofOrder = orderFigures(order, entry, info, account.currency);
  const { marginRoom } = guard;
  // An AI client hears of the margin in its answer.
  const isQuickClick = quick && !theCall().thread;
  const isClick = isQuickClick || order.clicked_price !== undefined;
  const protects = isClick && (await onlyProtects(guard, symbol, order));
  const mayAsk = isQuickClick && !protects && marginRoom.mayAskFor(account, symbol, volume, at);
  const [broker_check, holdings]: [BrokerCheck, Holding[]] = await Promise.all([
    quick && !mayAsk ? "skipped" : brokerCheck(guard, request, symbol),
    quick ? [] : holdingsOn(broker, symbol),
  ]);
  if (typeof broker_check === "object") marginRoom.note(symbol, volume, broker_check);
  const margin = typeof broker_check === "object" ? broker_check.margin : 0;
  const before = { account, info, holdings, marginPerLot: margin / volume };
  // The broker tells the level before the order pays its spread.
  const levelNow = ({ margin_level }: { margin_level: number }) =>
    margin_level * (1 - (account.equity > 0 ? ofOrder.spread_cost / account.equity : 0));
  const lots = order.unread ?? volume;
  // A waiting order fills at another equity than that of now, by which the broker has checked it.
  const isChecked = type === "market" && lots === volume;
  const entering = { side, volume: lots, from: entry, sl: order.sl };
  const after = { ...before, holdings: [...holdings, entering] };
  const costly = costlyWarnings(before, { ...entering, type, rule: order.rule });
  const unsure = guard.mode === "LIVE" ? unsureLike(guard, request, entries) : undefined;
  const doubts = unsure ? doubtsOf(guard, request, unsure, quick) : [];
  const then = filledAt(side, entry, info);
  const marginLevel =
    ofGrid || typeof broker_check !== "object" ? undefined : isChecked ? levelNow(broker_check) : levelAt(after, then);
  const isTold = marginLevel && (!isClick || (!protects && marginRoom.asksAt(account, marginLevel, at)));
  const nearCall = isTold ? marginCallWarnings(account, marginLevel) : [];
  const untold =
    quick && !isQuickClick ? [] : await untoldWarnings(guard, symbol, { isSeveral: ofGrid || lots > volume });
  const asksFirst = [...doubts, ...nearCall, ...untold];
  // No preview tells of these: whoever clicks is asked by the slip first. An AI client has to look instead.
  if (isQuickClick && asksFirst.length > 0) throw guard.refusal(asked, symbol, asksFirst);
  // Of what nobody reads, the gate tells right before it leaves.
  const isRead = !ofGrid && !order.unread && !order.bracket;
  const closedBefore = isRead ? await justClosed(guard, request) : [];
  const absent = unsure && guard.unsure.absentLike(request);
  const warnings = [
    ...(await blockedWarnings(guard)),
    ...limitsLeftWarnings(guard),
    ...doubts,
    ...(absent?.count ? [because("order_absent", { symbol, side, ...absent })] : []),
    ...(ofGrid ? [] : addingWarnings(guard, side, symbol, request.price ?? entry, holdings, account.server_time)),
    ...reopens(request, closedBefore),
    ...(isRead ? await widerAgain(guard, [request]) : []),
    ...(type === "market" ? [] : marginWarnings(before, before.marginPerLot * lots, then)),
    ...nearCall,
    ...(order.sl ? [] : [because("no_stop_loss")]),
    ...costly,
    ...farLevelWarnings(info, order, entry),
  ];
  if (!ofGrid) warnings.push(...oppositeWarnings(guard, order, symbol, holdings));
  const joined = grids.some(({ grid_id }) => grid_id === gridIdOf(order.comment));
  const isBeside = !order.sl && grids.some((grid) => grid.symbol === symbol && grid.side === side);
  if (joined) warnings.push(because("joins_grid", { symbol, side }));
  else if (isBeside) warnings.push(because("outside_grid", { symbol, side }));
  warnings.push(...untold);
  const beyondDay = isRead ? await beyondDayProblems(guard, [request]) : [];
  if (beyondDay.length > 0) warnings.push(...beyondDay);
  else if (day && ofOrder.loss_if_sl !== null && !ofGrid) {
    const asked = { info, sl: ofOrder.sl!, loss: -ofOrder.loss_if_sl, volume };
    warnings.push(...(await dayLossAtStops(guard, account.currency, day, entries, asked)));
  } else if (day && !quick && !ofGrid) {
    const bare = { entry, volume, wrongAt: side === "BUY" ? info.bid : info.ask, cost: ofOrder.spread_cost };
    warnings.push(...(await noRoomInDay(guard, account.currency, day, entries, info, bare)));
  }
  const commission = day ? fixed(day.commission({ symbol, volume }), 2) : 0;
  const figures = {
    order: `${side} ${type.toUpperCase().replace("_", " ")} ${volume} ${symbol}`,
    ...(type === "stop_limit" && { trigger_price: order.price }),
    ...(type !== "market" && {
      expires_at_server_time: request.expiration === undefined ? "GTC" : isoFromUnix(request.expiration),
    }),
    assistant_result_today: day ? dayFigures(day, account.currency) : null,
    ...ofOrder,
    ...(commission > 0 && { commission }),
    ...remarks("warnings", [...warnings, ...when.warnings]),
    entries_after: `${entries.count + 1} of ${room.most}`,
    broker_check,
  };
  const inDay = day ? ordersInDay(limits, account.currency, day, ofOrder.spread_cost) : Number.POSITIVE_INFINITY;
  const check: QuickCheck = { at, info, account, volume, covers: Math.min(room.most - entries.count, inDay), opens };
  const { clicked_price: clicked, worst_price: worst, by_risk: byRisk } = order;
  const atMarket = type === "market" && { entry, clicked, worst, byRisk };
  const { expires_in_minutes: removedAfter, bracket, unread, wrong_at: wrongAt } = order;
  const neared = order.unread && order.by_risk ? nearedStopWarnings(info, entering) : [];
  const unreadCostly = [...costly, ...neared, ...shareLostWarnings(before, entering)];
  const ofUnread = unread && {
    unread,
    wrongAt,
    costly: { why: unreadCostly, by: [order.price, order.sl, order.rule] },
  };
  const { earlier, closed } = unsure ?? {};
  const against = ofGrid || bracket ? [] : openAgainst(side, holdings);
  const beside = {
    earlier,
    closed,
    against,
    ...(nearCall.length > 0 && { marginLevel }),
    ...(isRead && { reopened: closedBefore.map(({ ticket }) => ticket) }),
  };
  return { request, symbol, figures, removedAfter, bracket, check, ...beside, ...atMarket, ...ofUnread };
}

/** Whether it only takes lots out of what is open, or hedges that: a click that protects is asked about no margin. */
async function onlyProtects({ broker }: TradeGuard, symbol: string, { side, volume }: NewOrder): Promise<boolean> {
  const open = (await broker.getPositions()).filter((position) => position.symbol === symbol);
  return exact(sum(open, (one) => (one.type === side ? -one.volume : one.volume))) >= volume;
}

/** The broker drops a waiting order if no margin is free for it when its price comes. */
function marginWarnings(before: Standing, margin: number, then: Quote): Reason[] {
  const free = Math.max(0, freeAt(before, then));
  return margin > free ? [because("order_margin_short", { margin, free, currency: before.account.currency })] : [];
}

/** Without a daily limit the day's result is only shown, and a deal that can't be read stops nothing. */
async function dayOf(guard: TradeGuard, serverTime: number, entries: AssistantEntries): Promise<DayResult | undefined> {
  try {
    return await dayResult(guard, serverTime, entries);
  } catch (error) {
    if (error instanceof UnreadableFigureError && guard.limits.max_daily_loss_usd === null) return undefined;
    throw error;
  }
}

/** An order belongs to a grid by its comment alone: it counts towards its target, and is closed and moved with it. */
function joiningProblems(grids: readonly GridGroup[], { comment, side }: NewOrder, symbol: string): Reason[] {
  const joined = grids.find(({ grid_id }) => grid_id === gridIdOf(comment));
  if (!joined || (joined.symbol === symbol && joined.side === side)) return [];
  return [because("unfit_for_grid", { symbol: joined.symbol, side: joined.side })];
}

function shapeProblems({ type, price, limit_price, expires_in_minutes }: NewOrder): Reason[] {
  const problems: Reason[] = [];
  if (type !== "market" && !(price && price > 0)) problems.push(because("price_missing"));
  if (type === "stop_limit" && !(limit_price && limit_price > 0)) problems.push(because("limit_price_missing"));
  if (type === "market" && expires_in_minutes !== undefined) problems.push(because("expiry_of_market_order"));
  return problems;
}

/** "Buy at 1.05" as a market order would be filled at 1.08: a price that comes with one may be off by the slippage alone. */
function elsewhereProblems({ type, price }: NewOrder, now: number, { point }: SymbolInfo, slippage: number): Reason[] {
  if (type !== "market" || !price || Math.abs(price - now) <= slippage * point + NOISE) return [];
  return [because("market_order_elsewhere", { price, now })];
}

/** A stop between bid and ask would close the order as it opens; brokers call it an invalid one. */
function insideSpreadProblems({ side, sl }: NewOrder, { bid, ask }: SymbolInfo): Reason[] {
  if (!sl || sl < bid || sl > ask) return [];
  if (side === "BUY") return sl < ask ? [because("level_above_price", { level: "SL", at: sl, price: bid, side })] : [];
  return sl > bid ? [because("level_below_price", { level: "SL", at: sl, price: ask, side })] : [];
}

function limitPriceProblems({ side, price, limit_price }: NewOrder): Reason[] {
  if (!price || !limit_price) return [];
  if (side === "BUY" && limit_price > price) return [because("buy_stop_limit_crossed")];
  if (side === "SELL" && limit_price < price) return [because("sell_stop_limit_crossed")];
  return [];
}

export function openRequest(guard: TradeGuard, order: NewOrder, symbol: string, info: SymbolInfo, serverTime: number) {
  const { side, type, volume, price, limit_price, expires_in_minutes, sl, tp } = order;
  return {
    action: "open",
    symbol,
    side,
    type,
    volume,
    ...(type !== "market" && { price }),
    ...(type === "stop_limit" && { stoplimit: limit_price }),
    ...(expires_in_minutes !== undefined && { expiration: Math.round(serverTime + expires_in_minutes * 60) }),
    // Pass on a level that is no number, so that the order is refused: left out, the order would go without its stop.
    ...(sl !== undefined && sl !== 0 && { sl }),
    ...(tp !== undefined && tp !== 0 && { tp }),
    comment: order.comment ?? DEFAULT_COMMENT,
    deviation: deviationLeft(guard.limits, order, info),
    ...magicOfNewOrder(guard),
  } satisfies TradeRequest;
}

function dayFigures(day: DayResult, currency: string) {
  return { realized: fixed(day.realized, 2), floating: fixed(day.floating, 2), currency };
}

function orderFigures({ volume, sl, tp }: NewOrder, entry: number, info: SymbolInfo, currency: string) {
  const at = (level: number) => moneyPerPriceAt(level, info, currency, volume);
  const perPrice = moneyPerPrice(info, volume);
  return {
    entry_price: entry,
    bid: info.bid,
    ask: info.ask,
    sl: sl || null,
    tp: tp || null,
    spread_cost: fixed((info.ask - info.bid) * perPrice, 2),
    loss_if_sl: sl ? fixed(-lostDistance(Math.abs(entry - sl), info) * at(sl), 2) : null,
    profit_if_tp: tp ? fixed(Math.abs(tp - entry) * at(tp), 2) : null,
    value_per_1_price_move: fixed(perPrice, 8),
  };
}
