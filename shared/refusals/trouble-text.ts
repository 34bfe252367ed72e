import { isRecord } from "../is-record.ts";
import { toAi, toUser } from "./refusals.ts";
import type { Reason } from "./wording.ts";

const isReason = (value: unknown): value is Reason =>
  isRecord(value) && typeof value.code === "string" && isRecord(value.facts);

/** Why something went wrong with an order, as a stored event has it. An expert may call its own events the same. */
export const troubleOf = (why: unknown): Reason[] => (Array.isArray(why) ? why.filter(isReason) : []);

/** The same in the user's words. */
export const troubleText = (why: unknown): string => troubleOf(why).map(toUser).join(" ");

/** The same in an AI's words. */
export const troubleForAi = (why: unknown): string => troubleOf(why).map(toAi).join("; ");
