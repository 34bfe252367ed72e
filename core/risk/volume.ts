import { NOISE } from "../analysis/round.ts";
import type { SymbolInfo } from "../bridge/records.ts";

export type LotSizes = Pick<SymbolInfo, "volume_min" | "volume_max" | "volume_step">;

/** A tolerance against the noise of binary fractions, in parts of a step. */
const STEP_TOLERANCE = 1e-6;

/** The value as it is written with so many decimals. */
export function fixed(value: number, decimals: number): number {
  return Number(value.toFixed(decimals));
}

/** A loss in cents, or as finely as it takes to stand above a limit that it breaks: those of a cent account are small. */
export function lossBeyond(most: number, loss: number): number {
  const enough = [2, 3, 4, 5].find((decimals) => fixed(loss, decimals) > most);
  return fixed(loss, loss > most ? (enough ?? 6) : 2);
}

/** How many decimals a volume step has. */
export function stepDecimals(step: number): number {
  if (!Number.isFinite(step) || step <= 0) return 2;
  const [, fraction = ""] = step.toFixed(8).split(".");
  return fraction.replace(/0+$/, "").length;
}

/** The volume cut down to whole steps; 0 for what is no volume. */
export function floorToStep(volume: number, step: number): number {
  if (!Number.isFinite(volume) || volume <= 0) return 0;
  if (!Number.isFinite(step) || step <= 0) return volume;
  return fixed(Math.floor(volume / step + STEP_TOLERANCE) * step, stepDecimals(step));
}

/**
 * `total` over `n` orders: equal whole steps, the first order taking the rest, and never more than `total`; empty when
 * it can't be split so far.
 */
export function splitLot(total: number, n: number, step: number): number[] {
  if (!Number.isInteger(n) || n < 1) return [];
  const share = floorToStep(total / n, step);
  if (share <= 0) return [];
  const first = floorToStep(total - share * (n - 1), step);
  return [first, ...Array<number>(n - 1).fill(share)];
}

/** The most of `total` that `splitLot` shares among `n` orders with none above `largest`. */
export function fitLegs(total: number, n: number, step: number, largest: number): number {
  const leg = floorToStep(largest, step);
  const lots = floorToStep(Math.min(total, leg * n), step);
  const [first = 0] = splitLot(lots, n, step);
  return floorToStep(lots - Math.max(0, first - leg), step);
}

/** So many lots as the broker takes them: the largest first, and none below its smallest. */
export function partsOf(volume: number, lots?: LotSizes): number[] {
  const { volume_min: least = 0, volume_max: most = 0, volume_step: step = 0 } = lots ?? {};
  if (!(most > 0 && volume > most + NOISE)) return [volume];
  const part = (volume - most < least - NOISE && floorToStep(volume - least, step)) || most;
  return [part, ...partsOf(fixed(volume - part, 8), lots)];
}
