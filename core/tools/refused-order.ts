import type { Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { textOf } from "../../shared/text-of.ts";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { AnyTool } from "./tool.ts";

/** As the gate calls what these ask for; the others open one order. */
const ACTIONS: Record<string, string> = {
  preview_close_position: "close",
  preview_grid: "grid",
  place_bracket_order: "bracket",
  set_conditional_order: "conditional",
};

/** The gate writes down each refusal. For an order that is refused before it reaches that, this does; the caller throws it. */
export const refusedOrder = (
  { name }: AnyTool,
  args: Record<string, unknown>,
  { guard }: Pick<TradingAccount, "guard">,
  why: readonly Reason[],
): Refusal => guard.refusal({ ...args, action: ACTIONS[name] ?? "open" }, textOf(args.symbol) || undefined, why);
