/** Whether it is too early to try again what has failed: each pause is twice the one before. */
export function isPausing(failures: number, sinceLast: number, [first, longest]: readonly [number, number]): boolean {
  return Math.abs(sinceLast) < Math.min(first * 2 ** (failures - 1), longest);
}
