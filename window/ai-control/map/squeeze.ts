/** On one line, and never longer than `limit`. */
export function squeezeText(text: string | null | undefined, limit = 80): string {
  const line = (text ?? "").replace(/\s+/g, " ").trim();
  return line.length > limit ? `${line.slice(0, limit - 1)}…` : line;
}
