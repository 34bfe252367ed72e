import type { SymbolInfo } from "../bridge/records.ts";
import { fixed } from "./volume.ts";

/** While an order is on its way, the price may run until it risks so much more than was asked for, or is allowed. */
export const SLACK = 0.1;

/**
 * The worst price at which lots may enter that were worked out from a risk. `asked`: that risk; `loss`: theirs at the stop if
 * they enter at `entry`, which is more where even the smallest lot risks more.
 */
export function worstForRisk(
  { digits }: Pick<SymbolInfo, "digits">,
  { entry, sl, asked, loss }: Record<"entry" | "sl" | "asked" | "loss", number>,
): number {
  return fixed(sl + (entry - sl) * Math.max(1, asked / loss) * (1 + SLACK), digits);
}
