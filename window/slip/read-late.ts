import { isLeftOut, isUnread, onceRead } from "../../shared/once-read.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import type { Reason } from "../../shared/refusals/wording.ts";

type Told = ConfirmResult<{ warning?: string; why?: readonly Reason[] }>;

/** An answer that left something open, with what the program has read or set since in its place; nothing for any other. */
export function readLate(answer: ConfirmResult, later: ConfirmResult | undefined): ConfirmResult | undefined {
  const [{ result: before }, now] = [answer as Told, (later as Told | undefined)?.result];
  if (!now || !(isUnread(before.why) || isLeftOut(before.why)) || isUnread(now.why)) return undefined;
  const why = onceRead(before.why!, now.why ?? []);
  const warning = why.length > 0 ? (now.warning ?? before.warning) : undefined;
  return { ...answer, result: { ...before, why, warning } };
}
