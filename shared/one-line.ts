import { isRecord } from "./is-record.ts";

/** Signs without a shape: some turn round the text after them, and the others hide whole sentences that only an AI reads. */
const HIDDEN = /[\u202A-\u202E\u2066-\u2069\u{E0000}-\u{E007F}]/gu;

/** A text, or all texts in a value, as people see it: nobody can be asked about words that aren't shown. */
export function asSeen<T>(value: T): T {
  if (typeof value === "string") return value.replace(HIDDEN, "") as T;
  if (Array.isArray(value)) return value.map(asSeen) as T;
  return isRecord(value)
    ? (Object.fromEntries(Object.entries(value).map(([key, one]) => [key, asSeen(one)])) as T)
    : value;
}

/** On one line, and when it is too long, cut with an ellipsis. For texts that others may have written. */
export function oneLine(text: string, most = Number.POSITIVE_INFINITY): string {
  const line = asSeen(text)
    .replace(/[\s\p{Cc}]+/gu, " ")
    .trim();
  if (line.length <= most) return line;
  // Not through the middle of an emoji.
  return `${line.slice(0, most - 1).replace(/[\uD800-\uDBFF]$/, "")}…`;
}
