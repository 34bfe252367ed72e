import { errorText } from "../../shared/error-text.ts";
import { OrderError, type OrderFate } from "../../shared/result.ts";

/** The order left, and nobody knows what became of it. */
export function answerLost(cause: unknown): OrderError {
  return new OrderError(
    `No answer from MT5 (${errorText(cause)}). The order MAY have been executed: check get_positions / get_pending_orders before trying again.`,
    { fate: "unknown" },
    { cause },
  );
}

/** Of orders that went out as one: a single one that nobody knows of must not hide behind the others. */
export function jointFate(parts: readonly { fate?: OrderFate }[]): OrderFate {
  const any = (fate: OrderFate) => parts.some((part) => part.fate === fate);
  if (any("unknown")) return "unknown";
  return any("sent") ? "sent" : "refused";
}
