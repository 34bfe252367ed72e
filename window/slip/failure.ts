import type { Deed } from "../../shared/deed.ts";
import { because, isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { problemList } from "../base/errors.ts";

/**
 * Why an order did not go through, or that nobody knows whether it did. `elsewhere`: the name of its account, if another is
 * on the screen by now.
 */
export function failureText(
  text: string,
  unsure: boolean,
  why?: readonly Reason[],
  deed?: Deed,
  elsewhere?: string,
): string {
  if (!unsure) return text;
  // A call that broke by itself has no reasons.
  if (!isFor(why, "order_unsure", "still_open", "closes_refused")) {
    return toUser(because("order_unsure", { why: [], deed, account: elsewhere }));
  }
  return elsewhere ? problemList({ why: placed(why, elsewhere) }) : text;
}

/** The reasons that say where to look name no account if only one was known as the answer was lost. */
export const placed = (why: readonly Reason[] = [], elsewhere: string | undefined): readonly Reason[] =>
  why.map((reason) =>
    elsewhere && isFor([reason], "order_unsure", "steps_unsure")
      ? { ...reason, facts: { account: elsewhere, ...reason.facts } }
      : reason,
  );
