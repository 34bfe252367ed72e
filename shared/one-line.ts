/** Signs without a shape that turn round the text after them, also what others have written there. */
const TURNING = /[\u202A-\u202E\u2066-\u2069]/g;

/** On one line, and when it is too long, cut with an ellipsis. For texts that others may have written. */
export function oneLine(text: string, most = Number.POSITIVE_INFINITY): string {
  const line = text
    .replace(TURNING, "")
    .replace(/[\s\p{Cc}]+/gu, " ")
    .trim();
  if (line.length <= most) return line;
  // Not through the middle of an emoji.
  return `${line.slice(0, most - 1).replace(/[\uD800-\uDBFF]$/, "")}…`;
}
