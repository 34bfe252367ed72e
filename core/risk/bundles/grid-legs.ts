import { onTick } from "../../../shared/on-tick.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { lostDistance } from "../../analysis/lost-distance.ts";
import { directionOf } from "../../analysis/positions.ts";
import { sum } from "../../analysis/sum.ts";
import type { Side, SymbolInfo } from "../../bridge/records.ts";
import { fixed, stepDecimals } from "../volume.ts";
import { minimumProblems, stepProblems } from "../volume-problems.ts";

/**
 * The arithmetic of grids: orders of one side at equal distances, made in one go. The window draws with it what the
 * guard will check, so both always mean the same orders.
 */

export const GRID_MIN_ORDERS = 2;
export const GRID_MAX_ORDERS = 100;
/** An order belongs to a grid by its comment alone. */
const GRID_COMMENT = "ZUV grid";

type GridKind = "limit" | "stop";

export interface GridRequest {
  symbol: string;
  side: Side;
  kind: GridKind;
  orders: number;
  /** Price distance between neighbours. */
  step: number;
  /** Without it the first order is a market order. */
  first_price?: number;
  /** Lots of the first order. */
  volume: number;
  lot_mode?: "same" | "add" | "multiply";
  lot_add?: number;
  lot_multiplier?: number;
  /** `sl` is one price for all orders, or each order's distance; the same for `tp`. */
  sl_mode?: "price" | "distance" | "none";
  sl?: number;
  tp_mode?: "distance" | "price" | "basket" | "none";
  tp?: number;
  /** Profit of the whole grid, in account currency, at which it closes. */
  basket_profit?: number;
  /** Of the waiting orders. */
  expires_in_minutes?: number;
}

export interface GridLeg {
  /** Counts from 1. */
  n: number;
  type: "market" | GridKind;
  price: number;
  volume: number;
  sl?: number;
  tp?: number;
}

type GridLots = Pick<GridRequest, "volume" | "lot_mode" | "lot_add" | "lot_multiplier">;
type LotFacts = Pick<SymbolInfo, "volume_step" | "volume_min">;
type GridFacts = LotFacts & Pick<SymbolInfo, "bid" | "ask" | "digits"> & { tick_size?: number };

export function gridComment(id: number): string {
  return `${GRID_COMMENT} ${id}`;
}

export function gridIdOf(comment: string | undefined): number | undefined {
  const id = /^ZUV grid (\d{1,10})\b/.exec(comment ?? "")?.[1];
  return id === undefined ? undefined : Number(id);
}

/** Day of the month, hour, minute and second of the broker's clock, read as one number. */
export function gridIdAt(serverTime: number): number {
  const at = new Date(serverTime * 1000);
  return at.getUTCDate() * 1_000_000 + at.getUTCHours() * 10_000 + at.getUTCMinutes() * 100 + at.getUTCSeconds();
}

/** Whether the grid's prices step up (1) or down (-1). */
export function gridDirection(side: Side, kind: GridKind): 1 | -1 {
  return (side === "BUY") === (kind === "stop") ? 1 : -1;
}

/** The lots of order `i`, counted from 0. There is no upper bound: the guard refuses an order above its limit. */
export function gridLot(request: GridLots, i: number, { volume_step, volume_min }: LotFacts): number {
  const { volume, lot_mode: mode = "same", lot_add: add = 0, lot_multiplier: multiplier = 1 } = request;
  const raw = { same: volume, add: volume + add * i, multiply: volume * multiplier ** i }[mode];
  const step = volume_step > 0 ? volume_step : 0.01;
  const lot = fixed(Math.round(raw / step + 1e-9) * step, stepDecimals(step));
  return Math.max(lot, volume_min > 0 ? volume_min : step);
}

/** The orders of a grid and what is wrong with them; a request that makes no sense has no orders. */
export function gridLegs(request: GridRequest, facts: GridFacts): { legs: GridLeg[]; problems: Reason[] } {
  const problems = requestProblems(request);
  // Its orders stand where they do, whatever the whole grid is to earn.
  if (problems.some(({ code }) => code !== "grid_target_missing")) return { legs: [], problems };

  const { side, kind, step, first_price: first, sl_mode: slMode, tp_mode: tpMode, sl = 0, tp = 0 } = request;
  const { digits, tick_size: tick } = facts;
  // What was given as a price stays what it is; the broker may refuse it.
  const given = (value: number) => fixed(value, digits);
  const price = (value: number) => onTick(value, digits, tick);
  const start = first ?? (side === "BUY" ? facts.ask : facts.bid);
  const sign = directionOf(side);
  const legs = Array.from({ length: Math.trunc(request.orders) }, (_, i) => {
    const at = i === 0 ? given(start) : price(start + gridDirection(side, kind) * step * i);
    const type = first === undefined && i === 0 ? "market" : kind;
    const leg: GridLeg = { n: i + 1, type, price: at, volume: gridLot(request, i, facts) };
    if (slMode === "price") leg.sl = given(sl);
    if (slMode === "distance") leg.sl = price(at - sign * sl);
    if (tpMode === "price") leg.tp = given(tp);
    if (tpMode === "distance") leg.tp = price(at + sign * tp);
    return leg;
  });
  return { legs, problems: [...problems, ...legProblems(request, legs, facts)] };
}

function requestProblems(request: GridRequest): Reason[] {
  const { lot_mode: lotMode, sl_mode: slMode = "none", tp_mode: tpMode = "none", first_price: first } = request;
  const orders = Math.trunc(request.orders);
  const isAbove0 = (value: number | undefined) => value !== undefined && value > 0;
  const checks: [boolean, Reason][] = [
    [
      orders >= GRID_MIN_ORDERS && orders <= GRID_MAX_ORDERS,
      because("grid_size", { least: GRID_MIN_ORDERS, most: GRID_MAX_ORDERS }),
    ],
    [isAbove0(request.step), because("grid_step_missing")],
    [isAbove0(request.volume), because("grid_lot_missing")],
    [lotMode !== "add" || (request.lot_add ?? -1) >= 0, because("grid_lot_add_missing")],
    [lotMode !== "multiply" || (request.lot_multiplier ?? 0) >= 1, because("grid_multiplier_missing")],
    // Refuse a level whose mode was left out, rather than ignore it: whoever gives a level means to have it.
    [request.sl_mode !== undefined || request.sl === undefined, because("grid_sl_mode_missing")],
    [request.tp_mode !== undefined || request.tp === undefined, because("grid_tp_mode_missing")],
    [request.tp_mode !== undefined || request.basket_profit === undefined, because("grid_target_mode_missing")],
    [slMode !== "price" || isAbove0(request.sl), because("grid_sl_price_missing")],
    [slMode !== "distance" || isAbove0(request.sl), because("grid_sl_distance_missing")],
    [tpMode !== "price" || isAbove0(request.tp), because("grid_tp_price_missing")],
    [tpMode !== "distance" || isAbove0(request.tp), because("grid_tp_distance_missing")],
    [tpMode !== "basket" || isAbove0(request.basket_profit), because("grid_target_missing")],
    [first === undefined || first > 0, because("grid_first_price_wrong")],
  ];
  return checks.filter(([isFine]) => !isFine).map(([, problem]) => problem);
}

function legProblems(request: GridRequest, legs: GridLeg[], facts: GridFacts): Reason[] {
  const { side, kind, volume, sl_mode: slMode, tp_mode: tpMode } = request;
  const { bid, ask, digits, tick_size: tick = 0 } = facts;
  const sign = directionOf(side);
  // Only lots that are worked out are rounded: half a lot that was asked for must not become a whole one.
  const problems = [...minimumProblems(facts, volume), ...stepProblems(facts, volume)];

  if (legs.some((leg, i) => leg.price === legs[i - 1]?.price)) {
    problems.push(because("grid_step_too_small", { least: fixed(Math.max(10 ** -digits, tick), digits) }));
  }
  if (!legs.every((leg) => leg.price > 0)) problems.push(because("grid_below_zero"));
  const waiting = legs.find((leg) => leg.type !== "market");
  const stepsUp = gridDirection(side, kind) === 1;
  if (waiting && !(stepsUp ? waiting.price > ask : waiting.price < bid)) {
    const first = { order: `${side} ${kind.toUpperCase()}`, at: waiting.price };
    problems.push(
      stepsUp ? because("grid_start_too_low", { ...first, ask }) : because("grid_start_too_high", { ...first, bid }),
    );
  }
  if (slMode === "price") {
    const wrong = legs.filter((leg) => sign * (leg.price - leg.sl!) <= 0).length;
    if (wrong > 0) problems.push(because("grid_sl_crossed", { sl: legs[0].sl!, n: wrong }));
  }
  if (tpMode === "price") {
    const wrong = legs.filter((leg) => sign * (leg.tp! - leg.price) <= 0).length;
    if (wrong > 0) problems.push(because("grid_tp_crossed", { tp: legs[0].tp!, n: wrong }));
  }
  return problems;
}

interface GridTotals {
  volume: number;
  /** The average price, weighted by volume. */
  average: number;
  /** 0 or below; null unless every order has a stop. */
  loss_if_all_sl: number | null;
  profit_if_all_tp: number | null;
}

/** `perLot` is the money that one whole unit of price moves for one lot that is closed at `end`. */
export function gridTotals(
  legs: GridLeg[],
  side: Side,
  perLot: (end: number) => number,
  quote: Pick<GridFacts, "bid" | "ask">,
): GridTotals {
  const sign = directionOf(side);
  const volume = sum(legs, (leg) => leg.volume);
  const haveSl = legs.every((leg) => leg.sl !== undefined);
  const haveTp = legs.every((leg) => leg.tp !== undefined);
  return {
    volume,
    average: volume > 0 ? sum(legs, (leg) => leg.price * leg.volume) / volume : 0,
    loss_if_all_sl: haveSl
      ? sum(legs, (leg) => -lostDistance(sign * (leg.price - leg.sl!), quote) * leg.volume * perLot(leg.sl!))
      : null,
    profit_if_all_tp: haveTp ? sum(legs, (leg) => sign * (leg.tp! - leg.price) * leg.volume * perLot(leg.tp!)) : null,
  };
}
