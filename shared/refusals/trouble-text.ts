import { isRecord } from "../is-record.ts";
import { toUser } from "./refusals.ts";
import type { Reason } from "./wording.ts";

const isReason = (value: unknown): value is Reason =>
  isRecord(value) && typeof value.code === "string" && isRecord(value.facts);

/** What a stored event says went wrong with an order, in the user's words. An expert may call its own events the same. */
export const troubleText = (why: unknown): string =>
  (Array.isArray(why) ? why.filter(isReason) : []).map(toUser).join(" ");
