import type { Reason } from "../../shared/refusals/wording.ts";
import type { OrderType } from "../bridge/records.ts";
import type { AutoRule } from "./auto-stops.ts";
import { insideSpreadWarnings, ruleInsideSpreadWarnings } from "./checks.ts";
import { atStop } from "./loss.ts";
import { type Holding, type Standing, stopOutWarnings } from "./stop-out.ts";
import { fixed } from "./volume.ts";

/** A new order, as it will stand once it has filled. */
interface Entering extends Pick<Holding, "side" | "volume" | "from" | "sl"> {
  type: OrderType;
  /** The automatic stop that its position gets as it opens. */
  rule?: AutoRule;
}

/** Why an order surely costs its owner, and by which of its levels: with others it is another order. */
export interface Costly {
  why: readonly Reason[];
  by: readonly unknown[];
}

/**
 * What surely costs the owner of a new order: its stop comes after the broker's stop-out, or is met as the order fills, or its
 * automatic stop closes it at the next small move. A preview warns of this. An AI's order that goes without one is held for it.
 */
export function costlyWarnings(before: Standing, { type, rule, ...entering }: Entering): Reason[] {
  const { account, info, holdings } = before;
  const { from, sl, volume } = entering;
  const after = { ...before, holdings: [...holdings, entering] };
  return [
    ...(type === "market" ? [] : insideSpreadWarnings(info, [{ from, sl }])),
    ...(sl ? stopOutWarnings(after, [sl], fixed(-atStop(info, account.currency, from, sl, volume).loss, 2)) : []),
    ...(rule ? ruleInsideSpreadWarnings(info, rule) : []),
  ];
}
