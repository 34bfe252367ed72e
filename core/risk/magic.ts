import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { TradeRequest } from "../bridge/records.ts";
import type { TradeGuard } from "./guard.ts";

/** Which magic number new orders carry: the expert's own, a fixed one, 0, or a new random one for each. */
export type OrderMagic = { mode: "ea" | "empty" | "dynamic" } | { mode: "static"; value: number };

const DYNAMIC_FROM = 100_000;
const DYNAMIC_SPAN = 2_147_383_647;

export function orderMagic(guard: TradeGuard): OrderMagic {
  return guard.opts.orderMagic?.() ?? { mode: "ea" };
}

/** The magic field of a new order; absent where the expert puts its own. */
export function magicOfNewOrder(guard: TradeGuard): { magic?: number } {
  const rule = orderMagic(guard);
  switch (rule.mode) {
    case "ea":
      return {};
    case "static":
      return { magic: rule.value };
    case "empty":
      return { magic: 0 };
    case "dynamic":
      return { magic: DYNAMIC_FROM + Math.floor(Math.random() * DYNAMIC_SPAN) };
  }
}

/** The numbers that this program's orders carry; nothing where each gets another one. */
export async function ownMagics(guard: TradeGuard): Promise<readonly number[] | undefined> {
  const rule = orderMagic(guard);
  if (rule.mode === "dynamic") return undefined;
  const { magic } = await guard.broker.getEaIdentity();
  const chosen = { ea: [], empty: [0], static: [rule.mode === "static" ? rule.value : 0] }[rule.mode];
  return [guard.opts.magic, magic, ...chosen];
}

/** Why the expert could not tell this program's entries from others after this request. */
export async function magicProblem(guard: TradeGuard, request?: TradeRequest): Promise<Reason | undefined> {
  const expert = await guard.broker.getEaIdentity();
  if (expert.ownership === "ticket") return undefined;
  if (request && "foreign" in request && request.foreign) return because("others_need_ea");
  if (orderMagic(guard).mode !== "ea") return because("order_magic_needs_ea");
  if (expert.magic === guard.opts.magic) return undefined;
  return because("magic_differs", { own: guard.opts.magic, ea: expert.magic });
}
