import { theCall } from "../../core/call/call.ts";
import type { UiSource } from "../../shared/settings.ts";

/** Tells one AI at work from all others, also from one of its kind and name. What its clicks set off has the same. */
export const keyOf = (source: UiSource, session = ""): string => `${source} ${session}`;

/** That of the AI whose call this is. */
export function aiKey(): string | undefined {
  const { by } = theCall();
  return by.kind === "ai" ? keyOf(by.client, by.session) : undefined;
}
