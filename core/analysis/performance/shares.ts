import { round } from "../round.ts";
import { exact } from "../sum.ts";

/** A fraction in percent: 0.12345 gives 12.35. */
export const pct = (fraction: number): number => round(exact(fraction * 100));

/** Null where there is nothing to divide by. */
export const ratio = (amount: number, by: number, decimals = 2): number | null =>
  exact(by) > 0 ? round(exact(amount / by), decimals) : null;

export const pctOf = (part: number, whole: number): number | null => ratio(100 * part, whole);
