/*
 * Tells whether a lot is over its limit, leaving a margin of `NOISE`.
 */
import { NOISE } from "../../core/analysis/round.ts";

export const exceeds = (lot: number, limit: number): boolean => lot > limit + NOISE;
