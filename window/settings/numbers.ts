/** A number as people type it, with a comma or a point; none for an empty text, NaN for what is no number. */
export function typedNumber(text: string): number | undefined {
  const trimmed = text.trim();
  return trimmed ? Number(trimmed.replace(",", ".")) : undefined;
}
