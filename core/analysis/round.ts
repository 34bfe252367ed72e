/**
 * To the nearest value with so many decimals, ties upwards (-2.5 gives -2). The point is moved in the number's text, so
 * that 1.005 is the tie that it reads as and not the 1.00499… that it is in binary.
 */
export function round(value: number, decimals = 2): number {
  if (!Number.isFinite(value)) return value;
  const [digits, exponent = "0"] = String(value).split("e");
  const nearest = Math.round(Number(`${digits}e${Number(exponent) + decimals}`)) / 10 ** decimals;
  return nearest === 0 ? 0 : nearest;
}

/** Null for what is no number: a value during its warm-up, or a division by nothing. */
export function roundOrNull(value: number | null | undefined, decimals = 2): number | null {
  return typeof value === "number" && Number.isFinite(value) ? round(value, decimals) : null;
}
