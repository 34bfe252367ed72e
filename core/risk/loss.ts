import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { dealNet } from "../analysis/deals.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPrice } from "../analysis/money-per-price.ts";
import { directionOf, floatingOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import type { Position, SymbolInfo } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { infosFor } from "../broker/symbol-infos.ts";
import { unitsPerUsd, unitsPerUsdWith } from "../broker/usd-rates.ts";
import { EPS } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { owns } from "./ownership.ts";
import { fixed } from "./volume.ts";

const DAY_S = 86_400;
const RISK = "max_risk_per_trade_usd";
const DAY_LOSS = "max_daily_loss_usd";

/** Undefined where the currency can't be converted, NaN where the broker gives no tick value. */
export function lossInUsd(currency: string, info: SymbolInfo, volume: number, distance: number): number | undefined {
  const units = unitsPerUsdWith(info, currency);
  return units ? (distance * moneyPerPrice(info, volume)) / units : undefined;
}

/** The loss at the stop of a new order, or of a pending one that moves. `fromTrigger`: its entry itself isn't known. */
export function riskProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  order: { volume: number; entry: number; sl?: number; fromTrigger?: boolean },
): Reason[] {
  const most = limits.max_risk_per_trade_usd;
  if (most === null) return [];
  if (!unitsPerUsd(currency)) return [because("risk_not_in_usd", { limit: RISK, currency })];
  if (!order.sl) return [because("stop_loss_required", { limit: RISK, most })];
  const distance = lostDistance(Math.abs(order.entry - order.sl), info);
  const loss = lossInUsd(currency, info, order.volume, distance) ?? Number.NaN;
  if (!Number.isFinite(loss)) return [because("risk_unknown", { symbol: info.symbol })];
  const code = order.fromTrigger ? "risk_from_trigger_above_limit" : "risk_above_limit";
  return loss > most + EPS ? [because(code, { limit: RISK, loss: fixed(loss, 2), most })] : [];
}

/** The loss at a position's new stop; a stop past the open price is a gain and always passes. */
export function movedStopProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  position: Position,
  sl: number,
): Reason[] {
  const most = limits.max_risk_per_trade_usd;
  if (most === null) return [];
  if (sl === 0) return [because("stop_loss_must_stay", { limit: RISK, most })];
  const distance = (position.price_open - sl) * directionOf(position.type);
  const loss = lossInUsd(currency, info, position.volume, distance);
  if (loss === undefined) return [because("risk_not_in_usd", { limit: RISK, currency })];
  if (!Number.isFinite(loss)) return [because("risk_of_change_unknown", { symbol: info.symbol })];
  return loss > most + EPS ? [because("risk_at_new_stop", { limit: RISK, loss: fixed(loss, 2), most })] : [];
}

/** In the account's currency. */
export interface DayResult {
  realized: number;
  floating: number;
  total: number;
}

/**
 * What this program has made since midnight of the broker's clock. The deals of its positions count, whoever closed
 * them.
 */
export async function dayResult(
  guard: TradeGuard,
  serverTime: number,
  positions: readonly Position[],
): Promise<DayResult> {
  const dayStart = Math.floor(serverTime / DAY_S) * DAY_S;
  const deals = await guard.broker.checked.getHistory(HISTORY_DAYS);
  const ours = new Set(deals.filter((deal) => owns(guard, deal)).map((deal) => deal.position_id));
  const realized = deals
    .filter((deal) => deal.time >= dayStart && (owns(guard, deal) || ours.has(deal.position_id)))
    .reduce((sum, deal) => sum + dealNet(deal), 0);
  const floating = positions.reduce((sum, position) => sum + position.profit + position.swap, 0);
  return { realized, floating, total: realized + floating };
}

/** `again`: asked at the confirmation. */
export function dailyLossProblems(limits: RiskLimits, currency: string, day: DayResult, again = false): Reason[] {
  const most = limits.max_daily_loss_usd;
  if (most === null) return [];
  const units = unitsPerUsd(currency);
  if (!units) return [because("day_loss_not_in_usd", { limit: DAY_LOSS, currency })];
  if (day.total / units > -most) return [];
  const usd = (amount: number) => fixed(amount / units, 2);
  const reached = { limit: DAY_LOSS, loss: usd(-day.total), most } as const;
  if (again) return [because("day_loss_reached_now", reached)];
  return [because("day_loss_reached", { ...reached, closed: usd(day.realized), floating: usd(day.floating) })];
}

/** How many orders that each lose so much at once, in the account's currency, go out before the day's limit is reached. */
export function ordersInDay({ max_daily_loss_usd: most }: RiskLimits, currency: string, day: DayResult, each: number) {
  if (most === null) return Number.POSITIVE_INFINITY;
  return Math.ceil((most * (unitsPerUsd(currency) ?? Number.NaN) + day.total) / each);
}

/**
 * Told of an order that the day still has room for, though not once its stop is hit and those of the open positions are,
 * too. In the account's currency.
 */
export async function dayLossAtStops(
  { broker, limits: { max_daily_loss_usd: most } }: TradeGuard,
  currency: string,
  { realized }: Pick<DayResult, "realized">,
  positions: readonly Position[],
  lossAtStop: number,
): Promise<Reason[]> {
  const units = unitsPerUsd(currency);
  if (most === null || !units) return [];
  const stopped = positions.filter(({ sl }) => sl > 0);
  const infos = await infosFor(broker, stopped);
  const atStops = sum(positions, (position) => resultAtStop(position, infos.get(position.symbol)));
  const loss = (lossAtStop - realized - atStops) / units;
  return loss >= most - EPS ? [because("day_loss_at_stops", { limit: DAY_LOSS, loss: fixed(loss, 2), most })] : [];
}

/** What it has now, where it has no stop or nobody tells what its price is worth. */
function resultAtStop(position: Position, info: SymbolInfo | undefined): number {
  const { type, volume, price_open, sl, swap } = position;
  const perPrice = info && sl > 0 ? moneyPerPrice(info, volume) : Number.NaN;
  const atStop = (sl - price_open) * directionOf(type) * perPrice + swap;
  return Number.isNaN(atStop) ? floatingOf(position) : atStop;
}
