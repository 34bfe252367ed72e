import type { RiskLimits } from "../../shared/risk.ts";
import { dealNet } from "../analysis/deals.ts";
import { moneyPerPrice } from "../analysis/money-per-price.ts";
import { directionOf } from "../analysis/positions.ts";
import type { Position, SymbolInfo } from "../bridge/records.ts";
import { HISTORY_DAYS } from "../broker/deal-history.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { EPS } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { owns } from "./ownership.ts";
import { fixed } from "./volume.ts";

const DAY_S = 86_400;

/** Undefined where the currency can't be converted, NaN where the broker gives no tick value. */
export function lossInUsd(currency: string, info: SymbolInfo, volume: number, distance: number): number | undefined {
  const units = unitsPerUsd(currency);
  return units ? (distance * moneyPerPrice(info, volume)) / units : undefined;
}

export function noTickValue(info: SymbolInfo, what: "order" | "change"): string {
  return `the broker gave no tick value for ${info.symbol}, so the risk of this ${what} cannot be worked out; try again in a moment`;
}

/** The loss at the stop of a new order, or of a pending one that moves. */
export function riskProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  order: { volume: number; entry: number; sl?: number },
): string[] {
  const max = limits.max_risk_per_trade_usd;
  if (max === null) return [];
  if (!unitsPerUsd(currency)) return [`max_risk_per_trade_usd is set but ${currency} cannot be converted to USD`];
  if (!order.sl) return [`a stop loss is required: the limit is ${max} USD of risk per order`];
  const loss = lossInUsd(currency, info, order.volume, Math.abs(order.entry - order.sl)) ?? Number.NaN;
  if (!Number.isFinite(loss)) return [noTickValue(info, "order")];
  return loss > max + EPS ? [`loss at the stop is ${fixed(loss, 2)} USD; the limit is ${max} USD per order`] : [];
}

/** The loss at a position's new stop; a stop past the open price is a gain and always passes. */
export function movedStopProblems(
  limits: RiskLimits,
  currency: string,
  info: SymbolInfo,
  position: Position,
  sl: number,
): string[] {
  const max = limits.max_risk_per_trade_usd;
  if (max === null) return [];
  if (sl === 0) return [`the stop loss cannot be removed: the limit is ${max} USD of risk per order`];
  const distance = (position.price_open - sl) * directionOf(position.type);
  const loss = lossInUsd(currency, info, position.volume, distance);
  if (loss === undefined) {
    return ["max_risk_per_trade_usd is set but the account currency cannot be converted to USD"];
  }
  if (!Number.isFinite(loss)) return [noTickValue(info, "change")];
  return loss > max + EPS
    ? [`loss at the new stop would be ${fixed(loss, 2)} USD; the limit is ${max} USD per order`]
    : [];
}

/** In the account's currency. */
export interface DayResult {
  realized: number;
  floating: number;
  total: number;
}

/**
 * What this program has made since midnight of the broker's clock. A deal counts by its position, so that closing by
 * hand or by the broker counts too.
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
export function dailyLossProblems(limits: RiskLimits, currency: string, day: DayResult, again = false): string[] {
  const max = limits.max_daily_loss_usd;
  if (max === null) return [];
  const units = unitsPerUsd(currency);
  if (!units) return [`max_daily_loss_usd is set but ${currency} cannot be converted to USD`];
  const usd = (amount: number) => fixed(amount / units, 2);
  if (day.total / units > -max) return [];
  return [
    again
      ? `the assistant is now ${usd(-day.total)} USD down today; the daily limit is ${max} USD`
      : `the assistant is ${usd(-day.total)} USD down today (closed ${usd(day.realized)}, floating ${usd(day.floating)}); the daily limit is ${max} USD`,
  ];
}
