import type { SymbolInfo } from "../../core/bridge/records.ts";
import { volumeProblems } from "../../core/risk/volume-problems.ts";
import { typedPrice } from "./typed-price.ts";

export type VolumeRules = Pick<SymbolInfo, "volume_min" | "volume_max" | "volume_step">;

/** One and a half to some, fifteen hundred to others. */
const IN_TWO_WAYS = /^[1-9]\d{0,2}[.,]\d{3}$/;

/**
 * Lots as people type them into any field: 0 for an empty one, NaN for what can't be read. "1.500" is read where its
 * symbol takes only one of the two lots that it may mean, and is not guessed at elsewhere.
 */
export function typedLot(text: string, rules: VolumeRules | undefined): number {
  // A decimal sign at the end is a lot being typed.
  const typed = text.trim().replace(/(?<=\d)[.,]$/, "");
  if (!IN_TWO_WAYS.test(typed)) return typedPrice(typed, 3) ?? Number.NaN;
  const meant = [typed.replace(",", "."), typed.replace(/[.,]/, "")].map(Number);
  const taken = meant.filter((lot) => rules && volumeProblems(rules, lot).length === 0);
  return taken.length === 1 ? taken[0] : Number.NaN;
}

/** A lot for a field, so that `typedLot` reads the same one. */
export function lotDigits(lot: number): string {
  const digits = String(Number(lot.toFixed(8)));
  return IN_TWO_WAYS.test(digits) ? `${digits}0` : digits;
}
