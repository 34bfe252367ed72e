/** A tolerance against the noise of binary fractions, for prices and lots. */
export const NOISE = 1e-9;

/**
 * To the nearest value with so many decimals, ties upwards (-2.5 gives -2). The point is moved in the number's text, so
 * that 1.005 is the tie that it reads as and not the 1.00499… that it is in binary.
 */
export function round(value: number, decimals = 2): number {
  if (!Number.isFinite(value)) return value;
  const scaled = value * 10 ** decimals;
  // The way through the text is slow, and changes the outcome only next to a tie.
  const clear = Math.abs(scaled) < 1e12 && Math.abs(Math.abs(scaled % 1) - 0.5) > 0.01;
  const nearest = Math.round(clear ? scaled : pointMoved(value, decimals)) / 10 ** decimals;
  return nearest === 0 ? 0 : nearest;
}

function pointMoved(value: number, places: number): number {
  const [digits, exponent = "0"] = String(value).split("e");
  return Number(`${digits}e${Number(exponent) + places}`);
}

/** Null for what is no number: a value during its warm-up, or a division by nothing. */
export function roundOrNull(value: number | null | undefined, decimals = 2): number | null {
  return typeof value === "number" && Number.isFinite(value) ? round(value, decimals) : null;
}

/** A figure that the terminal didn't give reaches the window as null, which arithmetic would take for 0. */
export const orNaN = (figure: number | null | undefined): number => figure ?? Number.NaN;
