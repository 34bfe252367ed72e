export function sum<T>(list: readonly T[], of: (item: T) => number): number {
  let total = 0;
  for (const item of list) total += of(item);
  return total;
}

/** Without the noise of binary fractions: 0.3 - 0.1 - 0.2 is 0, and neither a loss nor an open lot. */
export const exact = (total: number): number => Math.round(total * 1e8) / 1e8 + 0;
