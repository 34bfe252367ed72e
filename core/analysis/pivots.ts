import type { Prices } from "../studies/bars.ts";
import { pivotLevels } from "../studies/classic-levels/pivot-levels.ts";

export const PIVOT_FORMULAS = ["classic", "fibonacci", "camarilla"] as const;

export interface PivotLevel {
  name: "R3" | "R2" | "R1" | "P" | "S1" | "S2" | "S3";
  price: number;
}

/** The levels that a finished period gives the next one, from the top down. */
export function pivots(candle: Prices, kind: (typeof PIVOT_FORMULAS)[number]): PivotLevel[] {
  const { r3, r2, r1, p, s1, s2, s3 } = pivotLevels(kind, candle, candle.close);
  return [
    { name: "R3", price: r3 },
    { name: "R2", price: r2 },
    { name: "R1", price: r1 },
    // Camarilla's levels are measured from the close; the typical price may lie outside of S1 to R1.
    { name: "P", price: kind === "camarilla" ? candle.close : p },
    { name: "S1", price: s1 },
    { name: "S2", price: s2 },
    { name: "S3", price: s3 },
  ];
}
