export type PivotKind = "classic" | "fibonacci" | "camarilla" | "woodie" | "demark";

/** The order in which they are told. */
export const PIVOT_KEYS = ["p", "r1", "s1", "r2", "s2", "r3", "s3"] as const;

/** NaN where a kind has no such level. */
type PivotLevels = Record<(typeof PIVOT_KEYS)[number], number>;

/** The levels that a finished period gives the next one, whose first bar opens at `opening`. */
export function pivotLevels(
  kind: PivotKind,
  { open, high, low, close }: { open: number; high: number; low: number; close: number },
  opening: number,
): PivotLevels {
  const range = high - low;
  const around = (middle: number, p: number, [a, b, c]: readonly [number, number, number]): PivotLevels => ({
    p,
    r1: middle + a * range,
    s1: middle - a * range,
    r2: middle + b * range,
    s2: middle - b * range,
    r3: middle + c * range,
    s3: middle - c * range,
  });
  const typical = (high + low + close) / 3;
  if (kind === "fibonacci") return around(typical, typical, [0.382, 0.618, 1]);
  if (kind === "camarilla") return around(close, typical, [1.1 / 12, 1.1 / 6, 1.1 / 4]);
  if (kind === "demark") {
    // The side to which the period closed counts twice.
    const twice = close < open ? low : close > open ? high : close;
    const sum = high + low + close + twice;
    const none = Number.NaN;
    return { p: sum / 4, r1: sum / 2 - low, s1: sum / 2 - high, r2: none, s2: none, r3: none, s3: none };
  }
  const p = kind === "woodie" ? (high + low + 2 * opening) / 4 : typical;
  return {
    p,
    r1: 2 * p - low,
    s1: 2 * p - high,
    r2: p + range,
    s2: p - range,
    r3: high + 2 * (p - low),
    s3: low - 2 * (high - p),
  };
}
