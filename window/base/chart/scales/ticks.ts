/** The step of 1, 2 or 5 times a power of ten that cuts `range` into about so many parts. */
export function niceStep(range: number, parts: number): number {
  const rough = range / parts;
  const power = 10 ** Math.floor(Math.log10(rough));
  const digit = rough / power;
  return power * (digit < 1.5 ? 1 : digit < 3 ? 2 : digit < 7 ? 5 : 10);
}

/** The multiples of `step` from `lo` to `hi`, free of the dust that multiplying decimals leaves. */
export function multiplesOf(step: number, lo: number, hi: number): number[] {
  const first = Math.ceil(lo / step);
  const count = Math.floor(hi / step + 1e-6) - first + 1;
  if (!Number.isFinite(count)) return [];
  return Array.from({ length: Math.max(0, count) }, (_, k) => Number(((first + k) * step).toPrecision(14)) || 0);
}
