import { because, reasonsOf, toAi } from "../../shared/refusals/refusals.ts";
import { OrderError, type OrderFate } from "../../shared/result.ts";

/** What a request does to what lies at the broker already; none for a new order. */
export const DEEDS: Readonly<Record<string, "cancel" | "change" | "close" | undefined>> = {
  cancel: "cancel",
  modify: "change",
  modify_order: "change",
  close: "close",
  close_many: "close",
};

/** The order left, and nobody knows what became of it. `account` is its name for a user who has several. */
export function answerLost(cause: unknown, account?: string, action?: string, token?: string): OrderError {
  const isRule = action === "auto";
  const deed = action && DEEDS[action];
  const facts = { why: reasonsOf(cause), account, ...(isRule && { isRule }), ...(deed && { deed }) };
  const reason = because("order_unsure", facts);
  return new OrderError(toAi(reason), { fate: "unknown", why: [reason], ...(token && { token }) }, { cause });
}

/** The fate of orders that went out as one: if one of them is unknown, so is the whole. */
export function jointFate(parts: readonly { fate?: OrderFate }[]): OrderFate {
  const any = (fate: OrderFate) => parts.some((part) => part.fate === fate);
  if (any("unknown")) return "unknown";
  return any("sent") ? "sent" : "refused";
}
