/*
 * Writes a time with `dayClockText`, or a dash for null, undefined, an empty string and 0.
 */
import { dayClockText } from "../base/format.ts";

export const automationTimeText = (at: string | number | null | undefined): string => (at ? dayClockText(at) : "–");
