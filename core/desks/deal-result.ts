import { dealNet } from "../analysis/deals.ts";
import { moneyPerPrice } from "../analysis/money-per-price.ts";
import { roundOrNull } from "../analysis/round.ts";
import type { Deal, SymbolInfo } from "../bridge/records.ts";

/** What these deals brought, with every cost: many brokers charge their commission on the entry. */
export const dealResult = (deals: readonly Deal[]): number => deals.reduce((sum, deal) => sum + dealNet(deal), 0);

/** The way to the stop from where an order has filled, which may be another price than it waited at; none past the stop. */
export const toStop = (isBuy: boolean, filled: number, stop: number): number =>
  Math.max(0, isBuy ? filled - stop : stop - filled);

/** What these lots put at risk, each by its way to the stop; none where it can't be told. */
export function moneyAtRisk(info: SymbolInfo | undefined, lotsByDistance: number): number | undefined {
  const money = info ? moneyPerPrice(info) * lotsByDistance : 0;
  return money > 0 ? money : undefined;
}

/** R: a result, with every cost, in multiples of the money that was at risk for it. */
export const inRisk = (result: number | null, risked: number | undefined): number | null =>
  result === null || !risked ? null : roundOrNull(result / risked);
