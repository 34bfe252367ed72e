/*
 * Turns a grid request into one stored bundle of previewed orders, or refuses it as a whole.
 * Checks run from cheap to costly: account and distance rules come first, then the limits for the
 * grid's combined entries, hourly orders and loss, and only then an id and a preview of each
 * order. What passes is compared with running grids, open holdings, margin and the day's loss,
 * which adds warnings but no refusal. The id goes into each order's comment, the one thing that
 * later ties the entries together. Nothing is sent here; the stored bundle waits for a
 * confirmation.
 */
import { because, isFor, remarks, toAi } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../../shared/risk.ts";
import { moneyPerPrice, moneyPerPriceAt } from "../../analysis/money-per-price.ts";
import { NOISE } from "../../analysis/round.ts";
import { sum } from "../../analysis/sum.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { unitsPerUsdWith, usdBeside } from "../../broker/usd-rates.ts";
import { beyondDayProblems } from "../beyond-day.ts";
import { entriesLimit, insideSpreadWarnings, nettingProblems, roomProblems } from "../checks.ts";
import { distanceProblems, gridDistanceWarnings } from "../distances.ts";
import type { Asked, TradeGuard } from "../guard.ts";
import { justClosed, reopens } from "../just-closed.ts";
import { dayLossAtStops, dayResult } from "../loss.ts";
import { entriesBeforeOrder } from "../ownership.ts";
import { openAgainst, oppositeWarnings } from "../previews/beside.ts";
import { holdingsOn, stopOutWarnings } from "../stop-out.ts";
import { fixed, lossBeyond, stepDecimals } from "../volume.ts";
import { widerAgain } from "../wider-again.ts";
import { ordersOf, previewWhole } from "./bundle.ts";
import { comingOf } from "./end-sending.ts";
import { type GridLeg, type GridRequest, gridComment, gridIdAt, gridIdOf, gridLegs, gridTotals } from "./grid-legs.ts";
import { gridMarginWarnings, withGrid } from "./grid-margin.ts";
import { type GridGroup, groupGrids } from "./group-grids.ts";

/** What is told once, for the whole grid. */
const SAID_OF_WHOLE = [
  "declined_before",
  "no_stop_loss",
  "stop_inside_spread",
  "stop_beyond_equity",
  "order_margin_short",
] as const;

/** Previews a grid as one trade: the whole of it must fit the limits, and every order of it as well. */
export async function previewGrid(guard: TradeGuard, request: GridRequest) {
  const { broker, limits } = guard;
  const symbol = await resolveSymbol(broker, request.symbol);
  const asked: Asked = { action: "grid", ...request, symbol };
  // History is asked for only when a daily loss limit is set, since the day's result matters only
  // then.
  await guard.broker.prime({ symbol, history: limits.max_daily_loss_usd !== null });
  const netting = await nettingProblems(guard);
  if (netting.length > 0) throw guard.refusal(asked, symbol, netting);
  const info = await broker.checked.getSymbolInfo(symbol);
  const { legs, problems } = gridLegs(request, info);
  // A level counts as a distance only in "distance" mode; in other modes its key is left out, so
  // it is not checked against the broker's distances.
  const distances = {
    step: request.step,
    ...(request.sl_mode === "distance" && { sl: request.sl }),
    ...(request.tp_mode === "distance" && { tp: request.tp }),
  };
  // Put in front, so the refusal names a bad distance before the problems that gridLegs found with
  // single orders.
  problems.unshift(...distanceProblems(info, distances));
  if (problems.length > 0) throw guard.refusal(asked, symbol, problems);

  const [entries, account, room] = await Promise.all([
    entriesBeforeOrder(guard),
    broker.checked.getAccount(),
    entriesLimit(guard),
  ]);
  // Orders of other grids that are still being sent count as used entries and as orders of this
  // hour. Otherwise two grids could each fit the limits alone and exceed them together.
  const coming = stillToCome(guard);
  const used = entries.count + coming;
  const perLot = (end: number) => moneyPerPriceAt(end, info, account.currency);
  const totals = gridTotals(legs, request.side, perLot, info);
  // Problems are gathered before refusing, so that one answer names every limit the grid breaks
  // and not just the first.
  const tooMuch = [
    ...roomProblems("grid_entries_full", room, legs.length, used),
    ...hourProblems(limits, legs.length, guard.ordersLastHour() + coming),
    ...(request.tp_mode === "basket" && !broker.basketSupported() ? [because("grid_target_needs_ea")] : []),
    ...gridRiskProblems(guard, account.currency, info, totals.loss_if_all_sl),
  ];
  if (tooMuch.length > 0) throw guard.refusal(asked, symbol, tooMuch);

  // Taken only after the limits have passed, because freeGridId reserves the id for good, even if
  // a later preview is refused.
  const grid_id = await freeGridId(guard, account.server_time);
  const comment = gridComment(grid_id);
  const holdings = await holdingsOn(broker, symbol);
  const made = await previewWhole(
    guard,
    asked,
    symbol,
    legs.map((leg) => ({
      label: `order ${leg.n}`,
      refused: (why) => because("grid_order_refused", { n: leg.n, why }),
      preview: () => guard.previewOpen(legOrder(request, leg, symbol, comment), true),
    })),
    // A new order is compared with those that are previewed before it.
    1,
  );

  const basket = request.tp_mode === "basket" ? request.basket_profit : undefined;
  // An order whose broker check gave no object adds 0, so the sum covers just the margins that are
  // known.
  const margin = sum(made.previews, ({ broker_check }) => (typeof broker_check === "object" ? broker_check.margin : 0));
  const ofLegs = made.previews.flatMap(({ why = [] }) => why).filter((reason) => !isFor([reason], ...SAID_OF_WHOLE));
  // Keyed by its wording, a remark that several orders share is told once; those that differ in a
  // figure stay apart.
  const once = new Map(ofLegs.map((reason) => [toAi(reason), reason])).values();
  const end = made.previews.findLast((leg) => leg.expires_at_server_time)?.expires_at_server_time;
  // A grid counts as the same only with equal symbol and side and with prices that mostly match,
  // so a second grid far from the first raises no warning.
  const running = groupGrids(entries.positions, entries.orders, guard.opts.magic).find(
    (grid) => grid.symbol === symbol && grid.side === request.side && standsAt(grid, legs, request.step),
  );
  const warnings = [...gridDistanceWarnings(info, distances), ...gridWarnings(request, totals.loss_if_all_sl)];
  if (running) {
    const { grid_id: grid, side, filled, waiting } = running;
    // A declined grid sends nothing more, so it does not count as being sent even while it is
    // still listed.
    const isSending = guard.previews.grids().some((other) => other.grid_id === grid && !other.declined);
    const rest = isSending && ({ sending: true } as const);
    warnings.unshift(because("grid_runs_already", { grid, symbol, side, filled, waiting, ...rest }));
  }
  const grid = { side: request.side, legs, margin };
  const standing = withGrid({ account, info, holdings }, grid);
  const closed = await justClosed(guard, { symbol, side: request.side });
  warnings.push(...reopens({ symbol, side: request.side }, closed));
  warnings.push(...(await widerAgain(guard, ordersOf(made))));
  warnings.push(...oppositeWarnings(guard, { type: legs[0].type, side: request.side }, symbol, holdings));
  warnings.push(...insideSpreadWarnings(info, standing.ofGrid));
  // The spread is priced for the smallest order of the grid: a basket target below that is less
  // than what this one order pays on entry.
  const spread = fixed(moneyPerPrice(info, Math.min(...legs.map(({ volume }) => volume))) * (info.ask - info.bid), 2);
  if (basket !== undefined && basket < spread) {
    warnings.push(because("grid_target_in_spread", { target: basket, spread, currency: account.currency }));
  }
  const commission = fixed(
    sum(made.previews, (leg) => leg.commission ?? 0),
    2,
  );
  if (basket !== undefined && basket <= commission) {
    warnings.push(because("grid_target_in_commission", { target: basket, commission, currency: account.currency }));
  }
  warnings.push(...gridMarginWarnings(standing, grid));
  // Orders without a stop add nothing, and orders that share a stop add it once.
  const stops = new Set(legs.flatMap(({ sl }) => sl ?? []));
  warnings.push(...stopOutWarnings(standing, [...stops], money(totals.loss_if_all_sl)));
  const beyondDay = await beyondDayProblems(guard, ordersOf(made));
  // The two are alternatives: the day's loss at the stops is worked out only if beyondDayProblems
  // found nothing, a daily limit is set and the grid's loss is known.
  if (beyondDay.length > 0) warnings.push(...beyondDay);
  else if (guard.limits.max_daily_loss_usd !== null && totals.loss_if_all_sl !== null) {
    const day = await dayResult(guard, account.server_time, entries);
    // The furthest stop stands for the whole grid: the lowest one for a buy, the highest one for a
    // sell. The loss at the stops is negative in the totals and is passed on as a positive amount.
    const sl = request.side === "BUY" ? Math.min(...stops) : Math.max(...stops);
    const asked = { info, sl, loss: -totals.loss_if_all_sl, volume: totals.volume };
    warnings.push(...(await dayLossAtStops(guard, account.currency, day, entries, asked)));
  }
  const figures = {
    order: `GRID ${request.side} ${request.kind.toUpperCase()} ${legs.length} orders ${symbol}`,
    grid_id,
    comment,
    side: request.side,
    kind: request.kind,
    step: request.step,
    legs: legs.map((leg, i) => {
      // Relies on the previews being in the same order as the legs.
      const { entry_price, loss_if_sl, profit_if_tp } = made.previews[i];
      return { ...leg, entry_price, loss_if_sl, profit_if_tp };
    }),
    bid: info.bid,
    ask: info.ask,
    total_volume: fixed(totals.volume, stepDecimals(info.volume_step)),
    average_price: fixed(totals.average, info.digits),
    loss_if_all_sl: money(totals.loss_if_all_sl),
    profit_if_all_tp: money(totals.profit_if_all_tp),
    basket_profit: basket ?? null,
    basket_profit_usd: basket && usdBeside(basket, account.currency),
    ...(commission > 0 && { commission }),
    margin: fixed(margin, 2),
    currency: account.currency,
    ...(end && { expires_at_server_time: end }),
    entries_after: `${used + legs.length} of ${room.most}`,
    ...(basket !== undefined && {
      note: "The EA inside MT5 watches basket_profit, also while this app is off; the orders have no take profit at the broker. Nothing closes the grid at its target while MT5 is closed or the EA is off the chart: tell the user.",
    }),
    ...remarks("warnings", [...warnings, ...once]),
  };
  // An undefined basket matters later: sendSteps sets a target only for a bundle that has one.
  const bundle = {
    kind: "grid",
    legs: made.legs,
    symbol,
    grid_id,
    basket,
    against: openAgainst(request.side, holdings),
    reopened: closed.map(({ ticket }) => ticket),
  } as const;
  return guard.storeBundle(bundle, asked, figures, request.expires_in_minutes);
}

/**
 * Null means that the amount is unknown, and must not turn into 0.
 */
const money = (value: number | null) => (value === null ? null : fixed(value, 2));

/** How many orders of other grids, which are being sent, have no answer yet. */
const stillToCome = ({ mode, previews }: TradeGuard): number =>
  mode === "LIVE" ? sum(previews.grids(), (grid) => (grid.declined ? 0 : comingOf(grid).length)) : 0;

/**
 * Reaching the limit is allowed, passing it is not: with a limit of 10 and 6 sent, a grid of 4
 * passes, while with 7 sent it is refused. A null limit means no check.
 */
function hourProblems({ max_orders_per_hour: most }: RiskLimits, n: number, sent: number): Reason[] {
  if (most === null || sent + n <= most) return [];
  return [because("grid_hour_full", { limit: "max_orders_per_hour", n, sent, most })];
}

/**
 * With a risk limit set, whatever keeps the loss from being known is a refusal too: no stops, no
 * exchange rate, or a result that is not finite.
 */
function gridRiskProblems(guard: TradeGuard, currency: string, info: SymbolInfo, lossAtStops: number | null): Reason[] {
  const limit = "max_risk_per_trade_usd";
  const most = guard.limits[limit];
  if (most === null) return [];
  if (lossAtStops === null) return [because("grid_stop_loss_required", { limit, most })];
  const units = unitsPerUsdWith(info, currency);
  if (!units) return [because("risk_not_in_usd", { limit, currency })];
  // The loss comes as a negative amount in the account's currency. At 0.9 units per dollar, -90
  // becomes a loss of 100 dollars.
  const loss = -lossAtStops / units;
  if (!Number.isFinite(loss)) return [because("risk_unknown", { symbol: info.symbol })];
  // NOISE keeps a loss that equals the limit from being refused over a rounding error.
  return loss > most + NOISE ? [because("grid_risk_above_limit", { limit, loss: lossBeyond(most, loss), most })] : [];
}

/**
 * Whether most of what is left of a grid has a leg of its own at about its price. Of two alike that begin at the market's
 * price, the second is off by what that has moved since.
 */
function standsAt({ positions, orders }: GridGroup, legs: readonly GridLeg[], step: number): boolean {
  const entries = [...positions, ...orders];
  const legAt = (at: number) => legs.find(({ price }) => Math.abs(price - at) <= step / 2);
  // As a set, each leg counts once, however many entries lie near it. With legs at 100, 90 and 80
  // and a step of 10, entries at 103, 91 and 60 take the first two legs; 60 is more than half a
  // step from any.
  const taken = new Set(entries.flatMap(({ price_open }) => legAt(price_open) ?? []));
  // Two of three is more than half, so that grid matches; exactly half is not enough.
  return taken.size > entries.length / 2;
}

function gridWarnings(request: GridRequest, lossAtStops: number | null): Reason[] {
  const warnings: Reason[] = [];
  if (lossAtStops === null) warnings.push(because("grid_without_stops"));
  if (request.lot_mode === "multiply") warnings.push(because("grid_martingale"));
  return warnings;
}

function legOrder(request: GridRequest, leg: GridLeg, symbol: string, comment: string) {
  const { type, volume, sl, tp } = leg;
  // An order at the market carries neither price nor expiry; the others wait at their leg's price.
  const waiting = type === "market" ? {} : { price: leg.price, expires_in_minutes: request.expires_in_minutes };
  return { symbol, side: request.side, type, volume, sl, tp, comment, ...waiting };
}

/**
 * Only the comment ties a grid together: two grids with one id would be closed together. So an id is taken while any
 * entry carries it, and for good once this guard has given it out: that grid may not be at the broker yet.
 */
async function freeGridId(guard: TradeGuard, serverTime: number): Promise<number> {
  const { broker, gridIds } = guard;
  const [positions, orders] = await Promise.all([broker.getPositions(), broker.getPendingOrders()]);
  const open = new Set([...positions, ...orders].map((entry) => gridIdOf(entry.comment)));
  // Ids are made from whole seconds.
  let time = Math.floor(serverTime);
  // A taken id moves on by one second until one is free. The id may thus lie ahead of the clock,
  // which madeAt in the grouping allows for up to 60 seconds. There is no await between this
  // search and the add below, so two previews at once cannot get the same id.
  while (open.has(gridIdAt(time)) || gridIds.has(gridIdAt(time))) time += 1;
  gridIds.add(gridIdAt(time));
  return gridIdAt(time);
}
