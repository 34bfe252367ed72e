import { refuse } from "../../shared/refusals/refusals.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { NOISE } from "../analysis/round.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { fitLegs, floorToStep, stepDecimals } from "./volume.ts";

interface BracketRisk {
  /** To be lost at the stop, in the account's currency. */
  money: number;
  lossPerLot: number;
  targets: number;
  /** Of the account's currency; nothing while no rate is known. */
  unitsPerUsd: number | undefined;
}

/**
 * The lots of all legs together: never more than the risk asks for, nor than the owner's limits allow, which hold for the
 * lots of each leg and for the risk of all. `capped` tells which limit has cut them.
 */
export function bracketSize(
  { money, lossPerLot, targets, unitsPerUsd }: BracketRisk,
  { volume_step: step, volume_min, volume_max }: Pick<SymbolInfo, "volume_step" | "volume_min" | "volume_max">,
  {
    max_lot_per_order: mostLots,
    max_risk_per_trade_usd: mostUsd,
  }: Pick<RiskLimits, "max_lot_per_order" | "max_risk_per_trade_usd">,
): { lots: number; capped?: string } {
  const wanted = floorToStep(money / lossPerLot, step);
  const possible = floorToStep(Math.min(wanted, volume_max), step);
  const asked = wanted.toFixed(stepDecimals(step));
  const least = volume_min * targets;
  if (possible < least - NOISE) {
    throw refuse("targets_risk_too_small", { n: targets, asked, least: volume_min });
  }

  // If a limit is below the smallest order, use the smallest: the guard then refuses it in its own words.
  const leg = Math.max(volume_min, floorToStep(mostLots, step));
  const byRisk =
    mostUsd !== null && unitsPerUsd
      ? Math.max(least, floorToStep((mostUsd * unitsPerUsd) / lossPerLot, step))
      : Number.POSITIVE_INFINITY;
  const lots = fitLegs(Math.min(possible, byRisk), targets, step, leg);
  const isCut = lots < possible || wanted > Math.min(leg * targets, byRisk) + NOISE;
  const limit = byRisk < leg * targets ? `${mostUsd} USD of risk per order` : `${mostLots} lot per order`;
  return { lots, ...(isCut && { capped: `the risk asked for ${asked} lot; the limit of ${limit} allows ${lots}` }) };
}
