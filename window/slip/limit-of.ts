import type { Reason } from "../../shared/refusals/wording.ts";

/** The first limit that the reasons name, also one within another reason. */
export function limitOf(why: readonly Reason[]): string | undefined {
  for (const { facts } of why) {
    if ("limit" in facts && typeof facts.limit === "string") return facts.limit;
    // Some reasons hold others, and some a text.
    const inner = "why" in facts && Array.isArray(facts.why) && limitOf(facts.why);
    if (inner) return inner;
  }
  return undefined;
}
