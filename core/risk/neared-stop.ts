import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { quoteKnown } from "../desks/known-prices.ts";
import type { Holding } from "./stop-out.ts";
import { fixed } from "./volume.ts";

/**
 * Of lots that were worked out from a risk: they grow as the price nears the stop. Once that is only half as far away as when
 * the AI has last read the price, they are twice what it may have reckoned with, and a small move loses all of the risk.
 */
export function nearedStopWarnings(
  { symbol, digits }: SymbolInfo,
  { side, from, sl, volume }: Pick<Holding, "side" | "from" | "sl" | "volume">,
): Reason[] {
  const then = quoteKnown(symbol);
  if (!then || !sl) return [];
  const before = side === "BUY" ? then.ask - sl : sl - then.bid;
  const distance = Math.abs(from - sl);
  if (before < 2 * distance) return [];
  const facts = { volume, distance: fixed(distance, digits), before: fixed(before, digits) };
  return [because("stop_just_neared", facts)];
}
