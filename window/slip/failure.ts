import type { Deed } from "../../shared/deed.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";

/** Why an order did not go through, or that nobody knows whether it did. */
export function failureText(text: string, unsure: boolean, why?: readonly Reason[], deed?: Deed): string {
  // A call that broke by itself has no reasons.
  return unsure && !isFor(why, "order_unsure", "still_open")
    ? toUser(because("order_unsure", { why: [], deed }))
    : text;
}
