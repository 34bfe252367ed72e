import { refuse } from "../../shared/refusals/refusals.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { EPS } from "./checks.ts";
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
 * The lots of all legs together: never more than the risk asks for, and no leg beyond the owner's limits. `capped`
 * tells which limit has cut them.
 */
export function bracketSize(
  risk: BracketRisk,
  { volume_step: step, volume_min, volume_max }: Pick<SymbolInfo, "volume_step" | "volume_min" | "volume_max">,
  limits: Pick<RiskLimits, "max_lot_per_order" | "max_risk_per_trade_usd">,
): { lots: number; capped?: string } {
  const { targets } = risk;
  const wanted = floorToStep(risk.money / risk.lossPerLot, step);
  const possible = floorToStep(Math.min(wanted, volume_max), step);
  const asked = wanted.toFixed(stepDecimals(step));
  if (possible < volume_min * targets - EPS) {
    throw refuse("targets_risk_too_small", { n: targets, asked, least: volume_min });
  }

  const limit = tightestLimit(risk, limits);
  // If the limit is below the smallest order, use the smallest: the guard then refuses it in its own words.
  const leg = Math.max(volume_min, floorToStep(limit.lots, step));
  const lots = fitLegs(possible, targets, step, leg);
  const isCut = lots < possible || wanted > leg * targets + EPS;
  return {
    lots,
    ...(isCut && { capped: `the risk asked for ${asked} lot; the limit of ${limit.text} allows ${lots}` }),
  };
}

function tightestLimit(
  { lossPerLot, unitsPerUsd }: BracketRisk,
  { max_lot_per_order: lots, max_risk_per_trade_usd: usd }: Parameters<typeof bracketSize>[2],
): { lots: number; text: string } {
  const byRisk = usd !== null && unitsPerUsd ? (usd * unitsPerUsd) / lossPerLot : lots;
  return byRisk < lots
    ? { lots: byRisk, text: `${usd} USD of risk per order` }
    : { lots, text: `${lots} lot per order` };
}
