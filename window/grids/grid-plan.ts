import { moneyPerPrice, moneyPerPriceAt } from "../../core/analysis/money-per-price.ts";
import { sum } from "../../core/analysis/sum.ts";
import type { Side, SymbolInfo } from "../../core/bridge/records.ts";
import {
  GRID_MAX_ORDERS,
  type GridLeg,
  type GridRequest,
  gridDirection,
  gridLegs,
  gridLot,
  gridTotals,
} from "../../core/risk/bundles/grid-legs.ts";
import { fixed } from "../../core/risk/volume.ts";
import { t } from "../../shared/i18n/t.ts";
import { onTick } from "../../shared/on-tick.ts";
import { toUser } from "../../shared/refusals/refusals.ts";
import type { GridFormState } from "../base/order-draft.ts";
import { unreadableFigure } from "../base/typed-price.ts";

export type GridQuote = Pick<
  SymbolInfo,
  | "bid"
  | "ask"
  | "digits"
  | "point"
  | "stops_level"
  | "volume_step"
  | "volume_min"
  | "volume_max"
  | "tick_value"
  | "tick_size"
  | "currency_base"
  | "currency_profit"
>;

type GridPrices = Pick<GridQuote, "bid" | "ask" | "digits"> & Partial<Pick<GridQuote, "tick_size">>;

/** A stop that was typed for one place of the grid would be wrong at another. */
export const AUTOMATIC_STOPS = { sl: undefined, tp: undefined } as const;

export const priceUnit = (digits: number, tick = 0): number => Math.max(fixed(10 ** -digits, digits), tick);
export const leastLot = (quote: GridQuote | undefined): number =>
  quote && quote.volume_min > 0 ? quote.volume_min : 0.01;

/** A stop that is nearer to its order than the spread closes it as it fills, and a spread is wider at times. */
const clearOfSpread = ({ bid, ask }: Pick<GridQuote, "bid" | "ask">): number => 2 * (ask - bid);

/** Nearer than this no order is suggested to the price, and no stop or target to its order: the broker may refuse it. */
export const leastRoom = (quote: GridQuote): number =>
  fixed(quote.stops_level * quote.point + clearOfSpread(quote), quote.digits);

/** A round distance of about a twentieth of a percent; more where the spread is wide. */
export function defaultGridStep({ bid, ask, digits, tick_size: tick }: GridPrices): number {
  const least = clearOfSpread({ bid, ask });
  const about = Math.max(bid * 0.0005, least);
  if (!(about > 0)) return priceUnit(digits, tick);
  const magnitude = 10 ** Math.floor(Math.log10(about));
  const lead = fixed(about / magnitude, 8);
  const nearest = lead < 1.5 ? 1 : lead < 3.5 ? 2 : lead < 7.5 ? 5 : 10;
  const factor = [nearest, 2, 5].find((one) => one >= fixed(least / magnitude, 8)) ?? 10;
  return Math.max(priceUnit(digits, tick), onTick(factor * magnitude, digits, tick));
}

export function defaultFirstPrice(side: Side, kind: GridFormState["kind"], step: number, quote: GridQuote): number {
  const away = Math.max(step, leastRoom(quote));
  return onTick(gridDirection(side, kind) === 1 ? quote.ask + away : quote.bid - away, quote.digits, quote.tick_size);
}

export function gridDefaults(
  quote: GridQuote,
  side: Side = "BUY",
  kind: GridFormState["kind"] = "limit",
): GridFormState {
  const step = defaultGridStep(quote);
  const room = leastRoom(quote);
  return {
    side,
    kind,
    orders: 5,
    step,
    atMarket: false,
    first: defaultFirstPrice(side, kind, step, quote),
    volume: leastLot(quote),
    lotMode: "same",
    lotAdd: quote.volume_step > 0 ? quote.volume_step : 0.01,
    lotMul: 1.5,
    slMode: "price",
    slDist: Math.max(fixed(3 * step, quote.digits), room),
    tpMode: "distance",
    tpDist: Math.max(fixed(2 * step, quote.digits), room),
    ...AUTOMATIC_STOPS,
    basket: undefined,
    expiry: 0,
  };
}

export function gridStartPrice({ atMarket, side, first }: GridFormState, { bid, ask }: GridQuote): number {
  return atMarket ? (side === "BUY" ? ask : bid) : first;
}

export function gridLastPrice(plan: GridFormState, quote: GridQuote): number {
  const reach = gridDirection(plan.side, plan.kind) * plan.step * (Math.max(1, plan.orders) - 1);
  return onTick(gridStartPrice(plan, quote) + reach, quote.digits, quote.tick_size);
}

/** One step beyond either end of the grid, or more where that is too near. */
export function gridStopDefaults(plan: GridFormState, quote: GridQuote): { sl: number; tp: number } {
  const ends = [gridStartPrice(plan, quote), gridLastPrice(plan, quote)];
  const room = Math.max(plan.step, leastRoom(quote));
  const low = onTick(Math.min(...ends) - room, quote.digits, quote.tick_size);
  const high = onTick(Math.max(...ends) + room, quote.digits, quote.tick_size);
  return plan.side === "BUY" ? { sl: low, tp: high } : { sl: high, tp: low };
}

/** The plan spread evenly between two prices, in whichever order they come. */
export function gridPlanFromRange(
  plan: GridFormState,
  a: number,
  b: number,
  digits: number,
  tick?: number,
): GridFormState {
  const first = gridDirection(plan.side, plan.kind) === 1 ? Math.min(a, b) : Math.max(a, b);
  const step = onTick(Math.abs(a - b) / (Math.max(2, plan.orders) - 1), digits, tick);
  return { ...plan, first: onTick(first, digits, tick), step: step || plan.step, atMarket: false, ...AUTOMATIC_STOPS };
}

/** What a range dragged on the chart becomes: it buys below the price, and sells above it. */
export function draggedGridPlan(a: number, b: number, quote: GridQuote): GridFormState {
  return gridPlanFromRange(
    gridDefaults(quote, (a + b) / 2 < quote.bid ? "BUY" : "SELL"),
    a,
    b,
    quote.digits,
    quote.tick_size,
  );
}

/** What was typed as the stop or target of the whole grid stays, unless an end of the grid has come past it. */
function typedBeyond({ side, sl, tp }: GridFormState, ends: readonly number[]): Pick<GridFormState, "sl" | "tp"> {
  const [low, high] = [Math.min(...ends), Math.max(...ends)];
  const below = (level?: number) => (level !== undefined && level >= low ? undefined : level);
  const above = (level?: number) => (level !== undefined && level <= high ? undefined : level);
  return side === "BUY" ? { sl: below(sl), tp: above(tp) } : { sl: above(sl), tp: below(tp) };
}

/** One end goes to `price`, the other stays at `other`. A grid at market begins there whatever is dragged. */
export function moveGridEnd(
  plan: GridFormState,
  price: number,
  other: number,
  digits: number,
  tick?: number,
): GridFormState {
  const typed = typedBeyond(plan, [price, other]);
  if (!plan.atMarket) return { ...gridPlanFromRange(plan, price, other, digits, tick), ...typed };
  const step = onTick(Math.abs(price - other) / Math.max(1, plan.orders - 1), digits, tick);
  return step > 0 ? { ...plan, step, ...typed } : plan;
}

/**
 * What the whole grid is to earn. Until that is typed, it is as much as all of its orders bring with targets two steps away:
 * a fixed sum would be next to nothing in yen, or for larger lots.
 */
export function gridTarget(plan: GridFormState, quote: GridQuote | undefined): number {
  if (plan.basket !== undefined || !quote) return plan.basket ?? 0;
  const lots = { volume: plan.volume, lot_mode: plan.lotMode, lot_add: plan.lotAdd, lot_multiplier: plan.lotMul };
  const orders = Array.from({ length: Math.min(plan.orders, GRID_MAX_ORDERS) }, (_, i) => gridLot(lots, i, quote));
  return fixed(2 * plan.step * moneyPerPrice(quote, sum(orders, Number)), 2) || 0;
}

function gridRequest(plan: GridFormState, symbol: string, quote: GridQuote): GridRequest {
  const { side, kind, orders, step, volume, lotMode, slMode, tpMode } = plan;
  const automatic = gridStopDefaults(plan, quote);
  return {
    symbol,
    side,
    kind,
    orders,
    step,
    ...(!plan.atMarket && { first_price: plan.first }),
    volume,
    lot_mode: lotMode,
    ...(lotMode === "add" && { lot_add: plan.lotAdd }),
    ...(lotMode === "multiply" && { lot_multiplier: plan.lotMul }),
    sl_mode: slMode,
    ...(slMode === "price" && { sl: plan.sl ?? automatic.sl }),
    ...(slMode === "distance" && { sl: plan.slDist }),
    tp_mode: tpMode,
    ...(tpMode === "price" && { tp: plan.tp ?? automatic.tp }),
    ...(tpMode === "distance" && { tp: plan.tpDist }),
    ...(tpMode === "basket" && { basket_profit: gridTarget(plan, quote) }),
    ...(plan.expiry !== 0 && { expires_in_minutes: Math.round(plan.expiry) }),
  };
}

export interface GridPlanView {
  legs: GridLeg[];
  /** In the reader's words. */
  problems: string[];
  volume: number;
  average: number;
  /** If every order meets its stop loss; none where one has none, or a price move's worth isn't known. */
  loss: number | null;
  profit: number | null;
  input: GridRequest;
}

/** What to say of what can't be read in the form; nothing where all of it can. */
function unreadable(input: GridRequest): string[] {
  const wholeOnes = [
    [input.orders, t("Jumlah order")],
    [input.expires_in_minutes, t("Hapus order yang belum terisi setelah")],
  ] as const;
  const notWhole = wholeOnes.filter(([value]) => Number.isNaN(value));
  const all = Object.values(input).filter(Number.isNaN);
  return [
    ...notWhole.map(([, field]) => t("{field}: harus bilangan bulat.", { field })),
    ...(all.length > notWhole.length ? [unreadableFigure()] : []),
  ];
}

export function gridPlanView(plan: GridFormState, symbol: string, quote: GridQuote, currency: string): GridPlanView {
  const input = gridRequest(plan, symbol, quote);
  const { legs, problems } = gridLegs(input, quote);
  const perLot = (end: number) => moneyPerPriceAt(end, quote, currency);
  const { volume, average, loss_if_all_sl, profit_if_all_tp } = gridTotals(legs, plan.side, perLot, quote);
  const valued = moneyPerPrice(quote) > 0 && legs.length > 0;
  const [loss, profit] = valued ? [loss_if_all_sl, profit_if_all_tp] : [null, null];
  const unread = unreadable(input);
  return { legs, problems: unread.length > 0 ? unread : problems.map(toUser), volume, average, loss, profit, input };
}
