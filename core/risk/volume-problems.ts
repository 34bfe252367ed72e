import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NOISE } from "../analysis/round.ts";
import type { SymbolInfo } from "../bridge/records.ts";

const STEP_TOLERANCE = 1e-6;

type LotSteps = Pick<SymbolInfo, "volume_min" | "volume_step">;

// Written so that a volume that is no number fails.

export function minimumProblems({ volume_min: least }: LotSteps, volume: number): Reason[] {
  return volume >= least - NOISE ? [] : [because("volume_below_minimum", { volume, least })];
}

export function stepProblems({ volume_step: step }: LotSteps, volume: number): Reason[] {
  if (!(step > 0)) return [];
  const steps = volume / step;
  return Math.abs(steps - Math.round(steps)) <= STEP_TOLERANCE ? [] : [because("volume_off_step", { step })];
}

/** Why the symbol itself doesn't take an order of this volume, whatever the limits are. */
export function volumeProblems(info: LotSteps & Pick<SymbolInfo, "volume_max">, volume: number): Reason[] {
  const { volume_max: most } = info;
  // Without a maximum the broker decides.
  const tooLarge = most > 0 && volume > most + NOISE;
  return [
    ...minimumProblems(info, volume),
    ...(tooLarge ? [because("volume_above_maximum", { volume, most })] : []),
    ...stepProblems(info, volume),
  ];
}
