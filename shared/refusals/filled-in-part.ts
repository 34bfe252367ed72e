import { because } from "./refusals.ts";
import type { Reason } from "./wording.ts";

/** For whoever cancels or changes a waiting order: the position that a part of it has opened. */
export function filledInPart(
  { ticket, type, volume, symbol }: { ticket: number; type: string; volume: number; symbol: string },
  action: string,
): Reason {
  const code = action === "cancel" ? "order_part_filled" : "order_part_unchanged";
  return because(code, { ticket, type, volume, symbol });
}
